// The help in the main window's page: what it asks, what it shows, and what goes again.
import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { accessible, picture } from '../../../../tests/pictures.ts';
import { until } from '../../../../tests/waiting.ts';
import type { HelpAnswer, HelpRequest } from '../../../shared/support/help.ts';

const MIRA = { id: 'a'.repeat(32), username: 'mira.w' } as never;
const POST = { path: `/public-share.php?type=content&id=${'c'.repeat(32)}`, title: 'Zwei Stunden reichen nicht' };
const GUIDE = { path: '/ANLEITUNG.html#seiten-verstecken', title: 'Einzelne Seiten verstecken' };
const fromGuide = (answer: string): HelpAnswer => ({ answer, mode: 'guide', links: [GUIDE], sourceWatch: null });

let alone: AlonePage;
let answer: HelpAnswer = fromGuide('');
let current: unknown = [true];
let refusal = '';
let outside = false;
let questionsAsked: Extract<HelpRequest, { action: 'ask' }>[] = [];
const questions = () => questionsAsked.filter(({ question }) => typeof question === 'string').length;
const checks = () => questionsAsked.length - questions();

before(async () => {
  const state = someState({ account: MIRA });
  alone = await openPage(state);
  alone.answers.state = () => state;
  alone.answers.help = (request: HelpRequest) => {
    const title = { de: 'Erste Schritte' };
    const topics = [{ id: 'app', title, question: { de: 'Wie fange ich an?' } }];
    if (request.action === 'status') return { ok: true, topics, serial: 'KI.1.4.0.2', enabled: outside };
    if (request.action === 'ask') questionsAsked.push(request);
    const isCheck = request.action === 'ask' && typeof request.question !== 'string';
    if (isCheck) return { ok: true, current };
    return refusal ? { ok: false, error: refusal } : { ok: true, ...answer };
  };
});
after(() => alone.close());
beforeEach(() => {
  questionsAsked = [];
});

const dialog = () => alone.page.locator('#tivora-help-dialog');
const answers = () => alone.page.locator('.help-answer:visible');
async function open(): Promise<void> {
  await alone.page.click('#tivora-help-open');
  await alone.page.waitForSelector('#tivora-help-dialog form .btn.main:enabled');
}
async function ask(question: string, given: HelpAnswer): Promise<void> {
  answer = given;
  const before = questions();
  await alone.page.fill('#tivora-help-dialog textarea', question);
  await alone.page.keyboard.press('Enter');
  await until(
    async () =>
      questions() > before &&
      (await alone.page.textContent('.help-answer:last-child')) &&
      !(await dialog().locator('textarea').isDisabled()),
  );
}

test('the answer shows its steps and leads to the guide; the talk goes along, two exchanges of it', async () => {
  const { page } = alone;
  await open();
  assert.match(
    await dialog().innerText(),
    /Hallo mira\.w! Was möchtest[\s\S]*TVR-KI-1\.4\.0\.2|TVR-KI-1\.4\.0\.2[\s\S]*Hallo mira\.w!/,
  );
  await page.locator('#tivora-help-dialog textarea').pressSequentially('Wo steht');
  await page.click('.topics button');
  assert.equal(await page.inputValue('#tivora-help-dialog textarea'), 'Wie fange ich an?');
  await page.keyboard.press('Control+z');
  assert.equal(await page.inputValue('#tivora-help-dialog textarea'), 'Wo steht');
  await page.keyboard.press('Control+y');
  await ask(
    'Wie verstecke ich einen Tab, ohne den ganzen Browser zu trennen?',
    fromGuide(
      'das geht für jede Seite einzeln.\n1. Klicke auf das Auge: **Unsichtbar machen**.\n2) <img src=x>\n- `so`',
    ),
  );
  const body = page.locator('.help-answer-body');
  assert.deepEqual(await body.locator('> *').evaluateAll((all) => all.map(({ localName }) => localName)), [
    'p',
    'ol',
    'ul',
  ]);
  assert.deepEqual(await body.locator('b, code').allInnerTexts(), ['Unsichtbar machen', 'so']);
  assert.equal(await body.locator('img').count(), 0);
  assert.match(await answers().innerText(), /AUS DER ANLEITUNG\s+mira\.w,\s+das geht/i);
  for (const theme of ['dark', 'light']) {
    await dialog().evaluate((element, chosen) => (element.dataset.theme = chosen), theme);
    await picture(page, `help-${theme}`, ['narrow', 'wide']);
  }
  await accessible(page, '#tivora-help-dialog');

  await page.click('.docs a');
  const opened = await until(() => alone.asked.find(([name]) => name === 'open-share-service'));
  assert.equal(opened[1], 'https://www.ostrilo.example/ANLEITUNG.html#seiten-verstecken');

  for (const question of ['Zwei?', 'Drei?', 'Vier?']) await ask(question, fromGuide(`Zu ${question}`));
  assert.deepEqual(
    questionsAsked.at(-1)?.history.map(({ content }) => content),
    ['Zwei?', 'Zu Zwei?', 'Drei?', 'Zu Drei?'],
  );
  await page.selectOption('#tivora-help-language', 'es');
  await ask('¿Cinco?', fromGuide('Sí'));
  assert.deepEqual(questionsAsked.at(-1)?.history, []);
  assert.equal(questionsAsked.at(-1)?.language, 'es');
  assert.match(await answers().last().innerText(), /de la guía/i);
  await page.selectOption('#tivora-help-language', 'de');

  // Anyone who signs in next has asked nothing.
  await alone.push(someState({ account: null }));
  await dialog().waitFor({ state: 'detached' });
  await alone.push(someState({ account: MIRA }));
});

test('what others wrote goes with the next question, and as soon as it can’t be confirmed', async () => {
  const { page } = alone;
  const community: HelpAnswer = {
    answer: 'Das haben andere dazu geschrieben:\n- **Zwei Stunden reichen nicht**',
    mode: 'limited',
    localOnly: true,
    links: [POST, { path: 'https://böse.example/', title: 'Böse' }],
    communityPage: { cursor: '5' },
    sourceWatch: { token: 'c'.repeat(32), fallbackAnswer: 'Dazu gab es Beiträge.', fallbackLinks: [POST, GUIDE] },
  };
  await open();
  await ask('Was sagen andere zum Falkengrat?', community);
  assert.deepEqual(await page.locator('.docs a').allInnerTexts(), [POST.title]);
  const next = page.getByRole('button', { name: 'Nächste Seite' });
  refusal = 'Produkthilfe derzeit nicht erreichbar.';
  await next.click();
  await dialog().getByText(refusal).waitFor();
  refusal = '';
  // After the refusal the answer still stands there, and with it the button to the next page.
  await next.click();
  await until(() => questionsAsked.filter(({ communityCursor }) => communityCursor === '5').length === 2);
  await until(async () => (await answers().count()) === 1);
  await until(() => checks() > 0);
  assert.match(await answers().innerText(), /Zwei Stunden/);
  current = ['yes'];
  await page.getByText('Die Quellen lassen sich nicht mehr bestätigen.').waitFor();
  assert.doesNotMatch(await answers().innerText(), /Zwei Stunden|Nächste Seite/);
  assert.deepEqual(await page.locator('.docs a').allInnerTexts(), [GUIDE.title]);
  // Without an answer, the question is there to be sent again, and stands in the talk once.
  refusal = 'Produkthilfe derzeit nicht erreichbar.';
  const question = page.locator('#tivora-help-dialog textarea');
  await question.fill('Und sonst?');
  await page.keyboard.press('Enter');
  await dialog().getByText(refusal).waitFor();
  assert.equal(await question.inputValue(), 'Und sonst?');
  refusal = '';
  await ask('Und sonst?', fromGuide('Nichts'));
  assert.equal(await page.locator('.question', { hasText: 'Und sonst?' }).count(), 1);
  assert.equal(await answers().count(), 1);
  assert.deepEqual(questionsAsked.at(-1)?.history, []);
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
});

test('a question that Escape took stands there again, and only for its author', async () => {
  const { page } = alone;
  const question = page.locator('#tivora-help-dialog textarea');
  const leave = async (way: () => Promise<void>) => {
    await question.fill('Wie lade ich Freunde ein?');
    await way();
    await dialog().waitFor({ state: 'detached' });
  };
  await open();
  await leave(() => page.keyboard.press('Escape'));
  await open();
  assert.equal(await question.inputValue(), 'Wie lade ich Freunde ein?');
  await leave(() => dialog().getByRole('button', { name: 'Schließen' }).click());
  await open();
  assert.equal(await question.inputValue(), '', 'the button means what it says');
  await leave(() => page.keyboard.press('Escape'));
  await alone.push(someState({ account: null }));
  await open();
  assert.equal(await question.inputValue(), '');
  await page.keyboard.press('Escape');
});

test('whoever opens the help again reads beforehand that a service outside answers now', async () => {
  await open();
  await alone.page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
  outside = true;
  await open();
  assert.match(await dialog().innerText(), /gehen deine Frage und passende öffentliche Hilfetexte an OpenAI/);
  outside = false;
  await alone.page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
});

test('a message that covers the help can bring it forward', async () => {
  const { page } = alone;
  await open();
  await page.fill('#tivora-help-dialog textarea', 'Wie');
  await page.evaluate(() => {
    const message = document.createElement('dialog');
    message.innerHTML = '<button>Hilfe öffnen</button>';
    message.onclick = () => document.getElementById('tivora-help-open')?.click();
    document.body.append(message);
    message.showModal();
  });
  await page.click('text=Hilfe öffnen');
  await page.keyboard.type(' geht das?');
  assert.equal(await page.inputValue('#tivora-help-dialog textarea'), 'Wie geht das?');
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
});
