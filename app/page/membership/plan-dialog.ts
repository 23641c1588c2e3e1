// What the dialogues about a membership have in common: how things went stands under the heading, each button rests while
// it works, and all of them close when somebody else is signed in.
import { html } from 'lit-html';
import { type DialogContent, type OpenDialog, openDialog } from '../kit/dialog.ts';
import { type Status, statusLine } from '../kit/status.ts';
import { accountSignal } from './host.ts';

export interface PlanDialog extends OpenDialog {
  say(text: string, tone?: 'bad'): void;
  /** Makes the work of a button: what fails is said in this dialogue. */
  act(work: () => unknown): (event: Event) => Promise<void>;
}

export interface PlanDialogContent extends Pick<DialogContent, 'heading' | 'className'> {
  body(dialog: PlanDialog): unknown;
  foot?(dialog: PlanDialog): unknown;
}

export function openPlanDialog({ heading, className = '', body, foot }: PlanDialogContent): PlanDialog {
  let status: Status = { text: '' };
  const asPlan = (dialog: OpenDialog): PlanDialog => {
    const say = (text: string, tone?: 'bad') => {
      status = { text, tone };
      dialog.redraw();
    };
    return {
      ...dialog,
      say,
      act: (work) => async (event) => {
        event.preventDefault();
        const button = (event as SubmitEvent).submitter ?? (event.currentTarget as HTMLElement);
        if (button.ariaDisabled === 'true') return;
        button.ariaDisabled = 'true';
        say('');
        try {
          await work();
        } catch (error) {
          say((error as Error).message || 'Bitte erneut versuchen.', 'bad');
        } finally {
          button.ariaDisabled = null;
        }
      },
    };
  };
  const dialog = asPlan(
    openDialog({
      heading,
      className: `plan-dialog ${className}`,
      intro: () => (status.tone ? statusLine(status) : html`<p class="note" role="status">${status.text}</p>`),
      body: (opened) => body(asPlan(opened)),
      ...(foot ? { foot: (opened: OpenDialog) => foot(asPlan(opened)) } : {}),
    }),
  );
  dialog.element.lang = 'de';
  accountSignal().addEventListener('abort', dialog.close, { signal: dialog.signal });
  return dialog;
}
