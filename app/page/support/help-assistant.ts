// "TVR-KI": answers questions about Tivora. A page hands over how it asks, and publishes what it gets:
//   publish(createHelpAssistant(host))

import { html, render } from 'lit-html';
import { docAddress } from '../../shared/support/doc-address.ts';
import type { HelpAnswer, HelpRequest, HelpStatus } from '../../shared/support/help.ts';
import { languageOf } from '../../shared/texts/language.ts';
import { UserError } from '../../shared/user-error.ts';
import { readLocal, storeLocal } from '../kit/local-storage.ts';
import { formattedAnswer } from './formatted-answer.ts';
import { type HelpDialog, openHelpDialog } from './help-dialog.ts';
import type { HelpHost, HelpReply } from './help-host.ts';
import { helpText } from './help-texts.ts';
import { wavBase64 } from './wav.ts';

const CHOICE = 'tivora-help-answer-language-v1';
const ACTIONS = ['status', 'ask', 'transcribe'];

export function createHelpAssistant(host: HelpHost) {
  const choosesLanguage = host.surface !== 'website';
  let status: HelpStatus | undefined;
  let asking: Promise<HelpStatus> | undefined;
  let open: HelpDialog | undefined;

  const preferred = () => (choosesLanguage && languageOf(readLocal(CHOICE))) || host.language();

  /** Sends a request in a language that there is. */
  async function request(value: Partial<HelpRequest>, signal?: AbortSignal): Promise<HelpReply> {
    const language = (choosesLanguage && languageOf(value.language)) || preferred();
    if (!ACTIONS.includes(value.action ?? '')) throw UserError.of(helpText('error', language));
    return host.send({ ...value, language } as HelpRequest, signal);
  }
  /** Sends a request that fails when it is refused, for callers that have no use for a refusal. */
  async function requestOrThrow<Reply>(value: HelpRequest): Promise<Reply> {
    const reply = await request(value);
    if (reply.ok !== true) throw UserError.of(String(reply.error ?? '') || helpText('error', preferred()));
    return reply as Reply;
  }

  /**
   * Asks anew for each dialogue: the page may be open for weeks, and the owner let a service outside answer meanwhile.
   */
  async function askStatus(): Promise<HelpStatus> {
    asking ??= requestOrThrow<HelpStatus>({ action: 'status', language: preferred() }).finally(() => {
      asking = undefined;
    });
    status = await asking;
    return status;
  }
  const getStatus = async () => status ?? askStatus();

  const safeDoc = (path: unknown) =>
    docAddress(path, { origin: host.origin, base: status?.documentationBase ?? previewBase() });

  /** The question that somebody hadn't asked yet: it stands there again when they come back. */
  let unsentQuestion = '';
  let sameReader = new AbortController();
  function keepQuestion(question: string): void {
    sameReader.abort();
    sameReader = new AbortController();
    unsentQuestion = question;
    if (question) host.whenSomebodyElse?.(() => keepQuestion(''), sameReader.signal);
  }

  const TivoraHelpAssistant = {
    async open(question: unknown = ''): Promise<void> {
      if (open && !open.signal.aborted) return open.focus();
      const firstQuestion = typeof question === 'string' && question ? question : unsentQuestion;
      keepQuestion('');
      const parts: Parameters<typeof openHelpDialog>[0] = {
        host,
        known: status,
        status: askStatus,
        address: safeDoc,
        async ask(question, about) {
          await getStatus();
          return requestOrThrow<HelpAnswer>({ action: 'ask', question, ...about });
        },
        checkSources: (sourceChecks, language, signal) =>
          request({ action: 'ask', question: { sourceChecks }, history: [], language }, signal),
        async transcribe(audioWavBase64, language) {
          return (await requestOrThrow<{ readonly text: string }>({ action: 'transcribe', audioWavBase64, language }))
            .text;
        },
        language: preferred(),
        chose: (language) => storeLocal(CHOICE, language),
        left: keepQuestion,
      };
      open = openHelpDialog(parts, firstQuestion);
      await open.ready;
    },
    status: getStatus,
    safeDoc,
    request,
  };
  const TivoraHelpEnhance = {
    formatted(text: string): HTMLElement {
      const element = document.createElement('div');
      element.className = 'help-answer-body';
      render(html`${formattedAnswer(text)}`, element);
      return element;
    },
    wavBase64,
  };
  return { TivoraHelpAssistant, TivoraHelpEnhance };
}

const previewBase = (): string | undefined =>
  document.querySelector<HTMLMetaElement>('meta[name=tivora-preview-base]')?.content;
