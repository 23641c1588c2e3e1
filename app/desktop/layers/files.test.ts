// Files on their way between the user's disk, the pages and the real server.
import assert from 'node:assert/strict';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { createTransfer, HttpError, type HttpTransfer, type Transfer } from '../../../platform/network/client.ts';
import { RecordedWindow } from '../../../platform/shell/recording.ts';
import type { AppReply, Forwarding } from '../../../platform/shell/shell.ts';
import { type ProductServer, startProductServer } from '../../../product-server/server.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { layLayer } from '../../../tests/layers.ts';
import { temporary } from '../../../tests/temporary.ts';
import { settled } from '../../../tests/waiting.ts';
import type { WindowKey } from '../../shared/app-state.ts';
import { OFFICIAL_CHAT } from '../../shared/build-settings.ts';
import type { UploadedFile } from '../../shared/layers/board-actions.ts';
import { UPLOAD_BYTES } from '../../shared/layers/media-type.ts';
import { NO_ANSWER, UserError } from '../../shared/user-error.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { createCalls } from '../windows/gate.ts';
import { attachmentName } from './attachment-name.ts';
import { createAttachments } from './attachments.ts';
import { createMedia } from './media.ts';
import { encodedName } from './upload-file.ts';
import { createUploads } from './uploads.ts';

let server: ProductServer;
let layer: string;
let token: string;
before(async () => {
  server = await startProductServer({ dataDir: temporary() });
  layer = layLayer(server, 'https://shop.example/schuhe');
  ({ token } = server.accounts.signIn((await layAccount(server, 'Mira')).id));
});
after(() => server.close());

type Reply = Partial<UploadedFile> & {
  readonly ok: boolean;
  readonly error?: string;
  readonly status?: number;
  readonly canceled?: true;
};

const png = Buffer.alloc(2_500_000, 'Tivora');
Buffer.from('89504e470d0a1a0a0000000d494844520000000300000002', 'hex').copy(png);
Buffer.from('0026257349444154', 'hex').copy(png, 33);
const jpeg = Buffer.from('ffd8ffe000104a46494600', 'hex');
const gif = Buffer.from('GIF89a..........');
const film = Buffer.from('\0\0\0\x18ftypisom\0\0\0\0isommp42');
const id = 'a'.repeat(32);

/** One window, and the app's side of it. */
function open(transfer: Transfer = createTransfer(server.mapping), now = Date.now) {
  const config = { serverUrl: OFFICIAL_CHAT, accountServer: OFFICIAL_CHAT, accountToken: token } as AppSettings;
  const windows = { main: new RecordedWindow(1, { path: '/' }), [layer]: new RecordedWindow(2, { path: '/' }) };
  const parts = {
    config,
    transfer,
    withSession: <Result>(_: unknown, request: () => Promise<Result>) => request(),
    windowOf: (key: WindowKey) => windows[key],
    mainWindow: () => windows.main,
  };
  const uploads = createUploads(parts, now);
  const call = createCalls({ ...uploads.requests, ...createAttachments(parts) } as never);
  const media = createMedia(config, transfer);
  /** Reads a file as a page's script does, and not as a picture that only shows. */
  const read = async (path: string, headers = {}, method = 'GET') => {
    const url = new URL(path, 'https://media.example/');
    return (await media({ url, method, headers, mainFrame: false, document: false, shown: false })) as AppReply;
  };
  return {
    config,
    windows,
    uploads,
    media,
    read,
    ask: async (name: 'upload' | 'upload-voice' | 'save-attachment', value: unknown, from: WindowKey = 'main') =>
      (await call(name, value, from)) as Reply,
  };
}

/** A server that answers everybody the same, and remembers what it was sent. */
function answering(body: string | Uint8Array, headers: Readonly<Record<string, string>> = {}, status = 200) {
  const sentTransfers: (HttpTransfer & { text: string })[] = [];
  const transfer: Transfer = async (request) => {
    const parts: Uint8Array[] = [];
    for await (const part of request.body?.parts ?? []) parts.push(part);
    assert.equal(Buffer.concat(parts).length, request.body?.length ?? 0);
    sentTransfers.push({ ...request, text: Buffer.concat(parts).toString('latin1') });
    async function* all() {
      yield Buffer.from(body);
    }
    return { status, headers, parts: all(), cancel() {} };
  };
  return { sentTransfers, transfer };
}

test('a chosen file reaches the board, a player gets it in parts, and it can be saved', async () => {
  const { ask, read, windows, config } = open();
  const path = join(temporary(), `${'长'.repeat(70)}.png`);
  writeFileSync(path, png);
  const own = windows[layer] as RecordedWindow;
  own.answerDialog = (endings) => (String(endings).includes('gif') ? path : undefined);
  const { file, mime, name, content, ok } = await ask('upload', { layer, title: 'Schuhe', body: '' }, layer);
  assert.deepEqual([ok, mime, typeof content], [true, 'image/png', 'string']);
  assert.match(String(name), /^长{50,}\.png$/, 'a long name keeps its ending');
  const progress = own.sent.map(({ payload }) => payload as number);
  assert.deepEqual([progress.at(-1), new Set(progress).size], [100, progress.length]);
  // A conversation in its own window asks there, too: the main one may be minimised.
  assert.equal((await ask('upload', { conversation: id }, layer)).canceled, undefined);
  assert.equal(windows.main.sent.length, 0);

  const whole = await read(`/${file}`);
  assert.ok(png.equals(whole.body as Uint8Array));
  const part = await read(`/${file}`, { Range: 'bytes=1000000-' });
  assert.deepEqual([part.status, part.headers?.['content-range']], [206, 'bytes 1000000-2048575/2500000']);
  assert.ok(png.subarray(1_000_000, 2_048_576).equals(part.body as Uint8Array));

  const folder = temporary();
  windows.main.answerDialog = (offered) => join(folder, (offered as { name: string }).name);
  assert.deepEqual(await ask('save-attachment', { id: file, name: 'Schuhe.docx' }), { ok: true });
  assert.ok(png.equals(readFileSync(join(folder, 'Schuhe.png'))));
  windows.main.answerDialog = () => undefined;
  assert.deepEqual(await ask('save-attachment', { id: file }), { ok: true, canceled: true });

  // Somebody signs out while the file is on its way.
  const late = read(`/${file}`);
  config.accountToken = '';
  assert.equal((await late).status, 401);
  assert.equal((await read(`/${file}`)).status, 200, 'what is public needs no account');
  assert.equal((await read(`/${'0'.repeat(32)}`)).status, 404);
});

test('media are asked for by their address alone, and nothing else comes that way', async () => {
  const { sentTransfers, transfer } = answering('<svg/>', { 'content-type': 'image/svg+xml' });
  const { read, config } = open(transfer);
  config.accountServer = 'https://other.example/api.php';
  for (const [path, method, status] of [
    [`/${id}`, 'GET', 415],
    [`/${id}`, 'POST', 400],
    [`/${id.toUpperCase()}`, 'GET', 400],
    [`/${id}?x`, 'GET', 400],
    [`/${id}/`, 'GET', 400],
  ] as const) {
    assert.equal((await read(path, {}, method)).status, status, `${method} ${path}`);
  }
  assert.deepEqual(
    [sentTransfers.length, sentTransfers[0]?.headers],
    [1, {}],
    'the token goes to the server that gave it',
  );
  // Media that only show are streamed by the browser itself.
  const { media, config: own } = open(transfer);
  const shown = { url: new URL(`/${id}`, 'https://media.example/'), method: 'GET', headers: {}, shown: true } as const;
  const { from, headers, judge } = (await media({ ...shown, mainFrame: false, document: false })) as Forwarding;
  const address = new URL(`layers.php?file=${id}`, OFFICIAL_CHAT).href;
  assert.deepEqual([from, headers], [address, { Authorization: `Bearer ${token}` }]);
  const judged = (status: number, type: string) => judge(status, { 'content-type': type })?.status;
  assert.deepEqual([judged(206, 'video/mp4'), judged(404, 'application/json')], [undefined, undefined]);
  assert.deepEqual([judged(200, 'image/svg+xml'), judged(302, 'video/mp4')], [415, 503]);
  // A picture that fills the memory comes once somebody opens it.
  const large = { 'content-type': 'image/png', 'picture-pixels': '400000000' };
  const opened = { ...shown, url: new URL(`/${id}/opened`, 'https://media.example/') };
  const wanted = (await media({ ...opened, mainFrame: false, document: false })) as Forwarding;
  assert.deepEqual([judge(200, large)?.status, wanted.judge(200, large)], [413, undefined]);
  assert.equal(judge(200, { ...large, 'picture-pixels': '25000000' }), undefined);
  own.accountToken = '';
  assert.equal(judged(200, 'video/mp4'), 401);

  const gone = open(async () => Promise.reject(new Error('No network')));
  assert.equal((await gone.read(`/${id}`)).status, 503);
});

test('a file goes out under the right name, and a profile’s picture without anything but what it shows', async () => {
  const drawn = Buffer.from('drawn anew');
  for (const [what, value, expected] of [
    ['a drop', { layer, dropFile: { name: 'Foto.JPG', bytes: jpeg } }, 'Anhang.jpg'],
    ['a draft', { layer, draftId: id, dropFile: { name: 'Mein "Foto".JPG', bytes: jpeg } }, 'Mein%20%22Foto%22.JPG'],
    ['a portrait', { profileKind: 'avatar', dropFile: { name: 'Foto.mp4', bytes: jpeg } }, /^tivora-profile-.*\.png$/],
    ['a film', { profileKind: 'post', dropFile: { name: 'Film.mp4', bytes: film } }, 'Anhang.mp4'],
    ['no film', { profileKind: 'cover', dropFile: { name: 'a.mp4', bytes: film } }, 'Bitte JPG, PNG oder WebP wählen.'],
    ['moving', { profileKind: 'post', dropFile: { name: 'a.gif', bytes: gif } }, 'Bitte JPG, PNG oder WebP wählen.'],
    ['unknown', { layer, dropFile: { name: 'a.exe', bytes: gif } }, 'Dieses Dateiformat wird nicht unterstützt.'],
    ['empty', { layer, dropFile: { name: 'a.gif', bytes: new Uint8Array() } }, 'Ungültige Datei.'],
    ['half a draft', { draftId: id }, 'Ungültiger Beitragsentwurf.'],
    ['too long', { layer, body: 'x'.repeat(24_000) }, 'Ungültiger Upload.'],
  ] as const) {
    const { sentTransfers, transfer } = answering('{"ok":true}');
    const { ask, windows } = open(transfer);
    windows.main.drawPng = () => drawn;
    const reply = await ask('upload', value);
    const text = sentTransfers[0]?.text ?? '';
    const result = reply.error ?? /filename="(.*?)"/.exec(text)?.[1];
    if (typeof expected === 'string') assert.equal(result, expected, what);
    else {
      assert.match(String(result), expected, what);
      assert.ok(text.includes('drawn anew') && !text.includes('JFIF'), 'nothing of the old file is left');
    }
  }
});

test('an upload that stood still ends once the app is connected again, and its page sends it anew', async () => {
  let time = 0;
  const silent: Transfer = ({ signal }) =>
    new Promise((_, reject) => signal?.addEventListener('abort', () => reject(new HttpError('aborted'))));
  const { ask, uploads } = open(silent, () => time);
  const asked = ask('upload-voice', { conversation: id, bytes: gif });
  await settled();
  time = 1000;
  uploads.reconnected();
  await settled();
  assert.equal(uploads.busy(), true, 'it has just begun, maybe on the new line');
  time = 6000;
  uploads.reconnected();
  assert.equal((await asked).status, NO_ANSWER);
  assert.equal(uploads.busy(), true, 'no restart comes in between');
  time = 60_000;
  assert.equal(uploads.busy(), false);
});

test('a chosen file that got no answer goes once more without another dialogue, and in its turn', async () => {
  const path = join(temporary(), 'Weg.png');
  writeFileSync(path, png);
  const { transfer, sentTransfers } = answering('{"ok":true}');
  let isSilent = true;
  const { ask, windows } = open((request) =>
    isSilent ? Promise.reject(UserError.of('Nicht erreichbar.', { status: NO_ANSWER })) : transfer(request),
  );
  let dialogues = 0;
  windows.main.answerDialog = () => (dialogues++ ? undefined : path);
  const wanted = { conversation: id, requestId: id };
  assert.equal((await ask('upload', wanted)).status, NO_ANSWER);
  isSilent = false;
  const [first, second] = await Promise.all([1, 2].map(() => ask('upload', { ...wanted, again: true })));
  assert.deepEqual([first?.ok, second?.status, dialogues], [true, NO_ANSWER, 1]);
  assert.match(sentTransfers[0]?.text ?? '', /filename="Weg.png"/);
});

test('a file can be chosen while another one is on its way, and is sent later', async () => {
  const path = join(temporary(), 'Weg.png');
  writeFileSync(path, png);
  const { promise, resolve } = Promise.withResolvers<void>();
  const { transfer, sentTransfers } = answering('{"ok":true}');
  const { ask, windows } = open((request) => promise.then(() => transfer(request)));
  windows.main.answerDialog = () => path;
  const first = ask('upload', { layer });
  const wanted = { layer, requestId: id };
  const choice = await ask('upload', { ...wanted, choose: true });
  assert.deepEqual([choice, sentTransfers.length], [{ ok: true, chosen: 'Weg.png' }, 0]);
  resolve();
  await first;
  windows.main.answerDialog = () => undefined;
  assert.equal((await ask('upload', { ...wanted, again: true })).canceled, undefined);
  assert.match(sentTransfers[1]?.text ?? '', /filename="Weg.png"/);
});

test('one upload at a time, for whoever was signed in when it began', async () => {
  const { sentTransfers, transfer } = answering('{"ok":true}');
  const { ask, windows, config, uploads } = open(transfer);
  const { promise, resolve } = Promise.withResolvers<string>();
  const path = join(temporary(), 'a.gif');
  writeFileSync(path, gif);
  windows.main.answerDialog = () => promise;
  const first = ask('upload', { layer });
  assert.equal((await ask('upload', { layer })).error, 'Bitte den laufenden Upload abwarten.');
  assert.equal(
    (await ask('upload-voice', { conversation: id, bytes: gif })).ok,
    true,
    'a voice message may go beside it',
  );
  assert.equal(uploads.busy(), true, 'no update may break it off');
  config.accountToken = 'b'.repeat(64);
  resolve(path);
  assert.equal((await first).error, 'Anmeldung geändert. Bitte die Datei erneut auswählen.');
  assert.equal(uploads.busy(), false);
  assert.equal(sentTransfers.length, 1);
  config.anonymous = true;
  assert.match(String((await ask('upload', { layer })).error), /^Anonym lesen ist aktiv/);
  config.anonymous = false;
  windows.main.answerDialog = () => {
    config.anonymous = true;
    return path;
  };
  assert.match(String((await ask('upload', { layer })).error), /^Anonym lesen ist aktiv/, 'begun while choosing');
  assert.equal(sentTransfers.length, 1, 'nothing of it is published');
  assert.equal((await ask('upload', { conversation: id })).ok, true);
  windows.main.answerDialog = () => path;
  config.anonymous = false;
  writeFileSync(path, Buffer.alloc(UPLOAD_BYTES + 1));
  assert.equal((await ask('upload', { layer })).error, 'Bitte eine Datei bis 25 MB wählen.');
});

test('a drawing takes its source along to those whom somebody sends it, and not onto a board', async () => {
  const { sentTransfers, transfer } = answering('{"ok":true}');
  const { ask, windows } = open(transfer);
  const path = join(temporary(), 'Plan.png');
  const source = Buffer.from('\0\0\0\x08tEXtmxfile\0M\0\0\0\0');
  writeFileSync(path, Buffer.concat([png.subarray(0, 33), source, png.subarray(33)]));
  windows.main.answerDialog = () => path;
  await ask('upload', { conversation: id });
  await ask('upload', { layer, title: 'Plan', body: '' });
  assert.deepEqual(
    sentTransfers.map(({ text }) => text.includes('mxfile')),
    [true, false],
  );
});

test('an attachment that can’t be saved leaves nothing', async () => {
  for (const [type, status, error] of [
    ['application/x-msdownload', 200, 'Dieser Dateityp wird nicht unterstützt.'],
    ['text/plain', 404, 'Dieser Anhang ist nicht verfügbar. Bitte deine Mitgliedschaft prüfen.'],
    ['text/plain', 200, 'Die Anmeldung wurde geändert.'],
  ] as const) {
    const { transfer } = answering('Text', { 'content-type': type }, status);
    const { ask, windows, config } = open(transfer);
    const folder = temporary();
    windows.main.answerDialog = () => {
      config.accountToken = 'b'.repeat(64);
      return join(folder, 'a.txt');
    };
    assert.equal((await ask('save-attachment', { id })).error, error);
    assert.deepEqual(readdirSync(folder), []);
  }
  const { ask, windows } = open(answering('Text', { 'content-type': 'text/plain' }).transfer);
  windows.main.answerDialog = () => join(temporary(), 'no such folder', 'a.txt');
  assert.match(String((await ask('save-attachment', { id })).error), /^Der Anhang konnte nicht gespeichert werden/);
});

test('names are such as every system takes them, and are shortened before their ending', () => {
  for (const [name, ending, expected] of [
    ['Bericht.docx', '.pdf', 'Bericht.pdf'],
    ['con.txt', '.txt', 'Anhang-con.txt'],
    ['Lpt1', '.txt', 'Anhang-Lpt1.txt'],
    [undefined, '.png', 'Anhang.png'],
    ['../a:b?\n.PNG', '.png', '.._a_b__.png'],
    ['Ende. . .txt', '.txt', 'Ende.txt'],
    [`${'x'.repeat(135)}👟👟.txt`, '.txt', `${'x'.repeat(135)}.txt`],
  ] as const) {
    assert.equal(attachmentName(name, ending), expected);
  }
  const long = encodedName(`${'👩‍👩‍👧'.repeat(20)}\ud83d.jpeg`);
  assert.match(decodeURIComponent(long), /^(👩‍👩‍👧)+\.jpeg$/u);
  assert.ok(long.length <= 500);
  assert.equal(encodedName('halb\ud83d.png'), 'halb.png');
});
