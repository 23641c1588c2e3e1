// The chat with everybody: whether it is open, and what may give way to it.
import { mayComeByItself, place, remove, slots } from '../../shared/workspace/dock-layout.ts';
import type { AppSettings } from '../settings/app-settings.ts';

export interface Community {
  readonly open: boolean;
  /** `automatic`: somebody has written there, and nobody here asked for it. */
  show(automatic: boolean): void;
  close(): void;
  profileChanged(): void;
}

export function createCommunity(parts: {
  readonly config: AppSettings;
  isWebsiteOpen(): boolean;
  revealForMessage(): void;
  /** Brings the window of the conversations forward. It tells the user when the chats are off. */
  showInbox(): void;
  /** The chat is open now, and wasn't before or was asked for. */
  shown(automatic: boolean): void;
  save(): void;
  push(): void;
}): Community {
  const { config, save, push } = parts;
  let open = config.workspace.globalOpen;

  function show(automatic: boolean): void {
    const { workspace } = config;
    if (automatic) {
      // By itself, the chat only takes a free place: nobody's page, chat or conversation goes for a stranger's word.
      if (workspace.conversation || !mayComeByItself(workspace, 'inbox', parts.isWebsiteOpen())) {
        push();
        return;
      }
    } else if (config.chatDisabled) {
      // While the chats are off, this one has no place: another pane would go for nothing.
      parts.showInbox();
      return;
    }
    const layoutText = () =>
      JSON.stringify([slots(workspace), workspace.globalOpen, workspace.lastInbox, workspace.conversation]);
    const before = layoutText();
    place(workspace, 'inbox');
    Object.assign(workspace, { globalOpen: true, lastInbox: 'global', conversation: '', privateMode: 'split' });
    // Every message to the community leads here, and mostly moves nothing.
    if (layoutText() !== before) save();
    const wasOpen = open;
    open = true;
    if (!automatic || !wasOpen) parts.shown(automatic);
    if (automatic) parts.revealForMessage();
    push();
  }

  return {
    get open() {
      return open;
    },
    show,
    close() {
      open = false;
      config.workspace.globalOpen = false;
      if (!config.workspace.conversation) remove(config.workspace, 'inbox');
      save();
      push();
    },
    profileChanged() {
      open = config.workspace.globalOpen;
    },
  };
}
