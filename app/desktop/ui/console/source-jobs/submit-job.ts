// Handing in a job: what is to change, and the files that it is about. Sent again, it is still the same job, and costs
// once.
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../../../page/kit/icon.ts';
import { number } from '../../../../shared/console/formats.ts';
import {
  type DevelopmentWorker,
  INSTRUCTION_LENGTH,
  MOST_FILES,
  MOST_SOURCE_BYTES,
  TITLE_LENGTH,
} from '../../../../shared/console/source-jobs-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { WrongInput } from '../blocks/attempt.ts';
import type { Page } from '../page.ts';
import { openPlain, save } from './saving.ts';

type Files = DevelopmentWorker['sourceCatalog']['files'];

/** Parts of paths by which the worker's own files are found, also under earlier names: most jobs are about them. */
const OWN = ['console/source-jobs/', 'admin-ai', 'admin-development', 'server-development'];

function proposed(files: Files): ReadonlySet<string> {
  const chosen = new Set<string>();
  let sum = 0;
  for (const [path, { bytes }] of Object.entries(files)) {
    if (chosen.size >= MOST_FILES || sum + bytes > MOST_SOURCE_BYTES || !OWN.some((part) => path.includes(part)))
      continue;
    chosen.add(path);
    sum += bytes;
  }
  return chosen;
}

const SERVER_ERROR = 500;
/**
 * The id of the last job, if its answer was lost. It may have arrived, and its words come back with the next dialogue.
 */
let unclearRequest: string | undefined;

function sourceOf(worker: DevelopmentWorker | undefined): DevelopmentWorker['sourceCatalog'] {
  const source = worker?.sourceCatalog;
  if (!source?.available) throw UserError.of('Das geprüfte Quellpaket ist noch nicht eingerichtet.');
  return source;
}

export function submit(page: Page, worker: DevelopmentWorker): void {
  let source = sourceOf(worker);
  let chosenPaths = [...proposed(source.files)];
  const proposedPaths = new Set(chosenPaths);
  const options = () =>
    repeat(
      Object.keys(source.files),
      (path) => path,
      (path) => html`<option value=${path} ?selected=${proposedPaths.has(path)}>${path}</option>`,
    );
  const chosenBytes = () => chosenPaths.reduce((sum, path) => sum + (source.files[path]?.bytes ?? 0), 0);

  const edit = openPlain(page, {
    heading: 'Entwicklungsauftrag erteilen',
    about: 'a new job',
    className: 'commission',
    fields:
      () => html`<label class="field"><span>Kurzer Auftragstitel</span><input class="input" name="title" maxlength=${TITLE_LENGTH.most}></label>
      <label class="field"><span>Was soll geändert werden und woran erkennst du das richtige Ergebnis?</span><textarea class="input"
        name="instruction" rows="7" maxlength=${INSTRUCTION_LENGTH.most}></textarea></label>
      <details class="fold"><summary>${icon('shut', 's')}Betroffene Quelldateien · Auswahl prüfen</summary>
        <label class="field"><span>Ein bis sechzehn Dateien · zusammen höchstens 192 KiB</span><select class="input" name="files" multiple size="10"
          @change=${choose}>${options()}</select></label></details>
      <p role="status">${chosenPaths.length} Dateien · ${number(chosenBytes())} Bytes aus ${source.revision}</p>
      <p class="note">Der Serverarbeiter bereitet einen privaten Änderungsvorschlag und verfügbare Tests vor. Er veröffentlicht und installiert nichts. Zugangsdaten und private Nutzerdaten gehören nicht in den Auftrag.</p>`,
    send: 'Auftrag dauerhaft einreichen',
    async submit(data, id) {
      const [title = '', instruction = ''] = ['title', 'instruction'].map((name) => String(data.get(name)).trim());
      const lacks =
        (title.length < TITLE_LENGTH.least && 'title') ||
        (instruction.length < INSTRUCTION_LENGTH.least && 'instruction') ||
        ((chosenPaths.length < 1 || chosenPaths.length > MOST_FILES) && 'files');
      if (lacks) {
        const words = 'Bitte Auftrag, gewünschtes Ergebnis und ein bis sechzehn Quelldateien angeben.';
        throw new WrongInput(words, lacks);
      }
      const requestId = unclearRequest ?? id;
      const job = { requestId, title, instruction, files: chosenPaths, sourceDigest: source.sourceDigest };
      const otherwise = 'Einreichen nicht bestätigt. Eine manuelle Wiederholung verwendet dieselbe Auftragskennung.';
      try {
        await save(page, 'admin-development-submit', job, otherwise);
        unclearRequest = undefined;
      } catch (error) {
        const { status = SERVER_ERROR } = error as UserError;
        unclearRequest = status >= SERVER_ERROR ? requestId : undefined;
        throw error;
      }
    },
    // A conflict means that others have changed the source while somebody wrote: the words stay, and so do all files
    // that still exist.
    reload: {
      label: 'Aktuellen Stand laden',
      async run() {
        source = sourceOf((await page.ask('admin-ai', {})).developmentWorker);
        chosenPaths = chosenPaths.filter((path) => Object.hasOwn(source.files, path));
        return true;
      },
    },
  });

  function choose({ currentTarget }: Event): void {
    chosenPaths = Array.from((currentTarget as HTMLSelectElement).selectedOptions, ({ value }) => value);
    edit.redraw();
  }
}
