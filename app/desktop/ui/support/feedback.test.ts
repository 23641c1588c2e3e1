// The feedback dialogue on the page alone: nothing leaves that it didn't show.
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { accessible, picture } from '../../../../tests/pictures.ts';
import { until } from '../../../../tests/waiting.ts';
import type { FeedbackReport } from '../../../shared/support/feedback.ts';

const account = { id: 'm'.repeat(32), username: 'Mira', email: 'mira@post.example' };
const plugins = [{ id: '1', name: 'Brave', version: '0.38.16', platform: 'chromium', updateControl: true }] as const;
let alone: AlonePage;
before(async () => {
  alone = await openPage(someState({ account, plugins, pluginConnected: true }));
});
after(() => alone.close());

test('feedback shows what goes along, keeps what was typed, and gives a number', async () => {
  const { answers, asked, page } = alone;
  const drawing = await page.screenshot({ clip: { x: 0, y: 0, width: 720, height: 450 } });
  answers['feedback-diagnostics'] = () => ({ ok: true, diagnostics: { client: 'PC-App', os: 'win32', secret: 'x' } });
  answers['feedback-readers'] = () => ({ ok: true, readOutside: true });
  answers['feedback-screenshot'] = (value: unknown) =>
    value ? { ok: true } : { ok: true, preview: `data:image/png;base64,${drawing.toString('base64')}` };
  answers['send-feedback'] = () => ({
    ok: false,
    error: 'Feedback ist gerade nicht erreichbar. Bitte später erneut senden.',
  });
  const reports = () =>
    asked.flatMap(([name, value]) => (name === 'send-feedback' ? [value as unknown as FeedbackReport] : []));
  const open = async () => {
    // A dialogue keeps its words only a moment after it has closed.
    await page.waitForSelector('.feedback-dialog', { state: 'detached' });
    asked.length = 0;
    await page.dblclick('#workspace-feedback');
    await page.waitForSelector('.feedback-dialog select:focus');
  };
  await open();
  assert.equal(await page.locator('.feedback-dialog').count(), 1);
  assert.deepEqual(
    asked.find(([name]) => name === 'feedback-screenshot'),
    ['feedback-screenshot', { clear: true }],
    'a picture that an earlier page left behind is none of this one’s',
  );
  await page.getByText('Auch ein KI-Dienst außerhalb von Tivora liest deinen Text.').waitFor();
  await page.fill('textarea[name=text]', 'Die Liste springt.');
  await page.click('text=Screenshot auswählen');
  await page.waitForSelector('.shot');
  await page.click('text=Feedback senden');
  await page.locator('.status', { hasText: 'Bitte ankreuzen' }).waitFor();
  assert.deepEqual(reports(), []);
  await accessible(page, '.feedback-dialog');
  await picture(page, 'feedback', ['wide', 'medium', 'narrow']);

  await page.check('[name=consent]');
  await page.click('.feedback-dialog summary');
  const diagnostics = JSON.parse(await page.innerText('.feedback-dialog pre'));
  assert.deepEqual(
    [diagnostics.os, diagnostics.secret, diagnostics.plugins],
    ['win32', undefined, [{ browser: 'Brave', version: '0.38.16' }]],
  );
  // Another picture, because this one shows too much: until it is there, the first would go out.
  const other = Promise.withResolvers<object>();
  const choose = answers['feedback-screenshot'];
  answers['feedback-screenshot'] = () => other.promise;
  await page.click('text=Screenshot auswählen');
  await page.getByText('Feedback senden').click({ force: true });
  await page.press('[name=email]', 'Enter');
  assert.deepEqual(reports(), []);
  other.resolve({ ok: true, canceled: true });
  answers['feedback-screenshot'] = choose;
  await page.click('text=Feedback senden');
  await page.locator('.status', { hasText: 'nicht erreichbar' }).waitFor();
  answers['send-feedback'] = () => ({ ok: true, ticket: 'b'.repeat(24) });
  await page.click('text=Feedback senden');
  await page.locator('dialog[open]', { hasText: `Vorgangsnummer: ${'b'.repeat(24)}` }).waitFor();
  const [first, second, ...more] = reports();
  const { requestId, ...report } = first as FeedbackReport;
  assert.deepEqual([second, more], [first, []], 'the same report, with the same number');
  assert.deepEqual(report, {
    category: 'chat',
    text: 'Die Liste springt.',
    email: 'mira@post.example',
    receipt: true,
    diagnostics: diagnostics,
    diagnosticsConsent: true,
  });
  await page.keyboard.press('Enter');
  await open();
  assert.equal(await page.isChecked('[name=consent]'), false);
  assert.equal(await page.locator('.shot').count(), 0);

  // Escape costs no words; all else begins anew. The button means what it says.
  await page.fill('textarea[name=text]', 'Mehr Farben!');
  await page.selectOption('[name=category]', 'idea');
  await page.keyboard.press('Escape');
  await open();
  assert.deepEqual(
    [await page.inputValue('textarea[name=text]'), await page.inputValue('[name=category]')],
    ['Mehr Farben!', 'chat'],
  );
  await page.getByRole('button', { name: 'Schließen' }).last().click();
  await open();
  assert.equal(await page.inputValue('textarea[name=text]'), '');

  // The line was down when it opened: no words go to a reader of whom their author hasn't read.
  await page.keyboard.press('Escape');
  answers['feedback-readers'] = () => ({ ok: false, error: 'Gerade nicht erreichbar.' });
  await open();
  await until(() => asked.some(([name]) => name === 'feedback-readers'));
  await page.fill('textarea[name=text]', 'Der Chat hängt.');
  await page.check('[name=consent]');
  answers['feedback-readers'] = () => ({ ok: true, readOutside: true });
  await page.click('text=Feedback senden');
  await page.locator('.status', { hasText: 'Auch ein KI-Dienst außerhalb von Tivora liest deinen Text.' }).waitFor();
  assert.deepEqual(reports(), []);
  await page.click('text=Feedback senden');
  await page.locator('dialog[open]', { hasText: 'Vorgangsnummer' }).waitFor();
  assert.equal(reports().length, 1);
  await page.keyboard.press('Enter');
  await open();

  // Anyone who doesn't wait is told to send it again, and can.
  const late = Promise.withResolvers<object>();
  answers['send-feedback'] = () => late.promise;
  await page.fill('textarea[name=text]', 'Mehr Formen!');
  await page.check('[name=consent]');
  await page.click('text=Feedback senden');
  await page.getByRole('button', { name: 'Schließen' }).last().click();
  late.resolve({ ok: false, error: 'Bitte später erneut senden.' });
  await page.locator('#toast', { hasText: 'Bitte später erneut senden.' }).waitFor({ state: 'attached' });
  const [lost] = reports();
  await open();
  assert.equal(await page.inputValue('textarea[name=text]'), 'Mehr Formen!');
  // Only its answer may have been lost: the same words are the same report, also from the next dialogue.
  answers['send-feedback'] = () => ({ ok: true, ticket: 'c'.repeat(24) });
  await page.check('[name=consent]');
  await page.click('text=Feedback senden');
  await page.locator('dialog[open]', { hasText: 'Vorgangsnummer' }).waitFor();
  assert.equal(reports()[0]?.requestId, lost?.requestId);
  await page.keyboard.press('Enter');
  await open();

  await page.fill('textarea[name=text]', 'Nur von Mira');
  const state = someState({ account, plugins, pluginConnected: true });
  await alone.push({ ...state, account: null });
  assert.equal(await page.inputValue('textarea[name=text]'), 'Nur von Mira', 'a lost sign-in takes no words');
  const jonas = { ...account, id: 'j'.repeat(32), username: 'Jonas' };
  await alone.push({ ...state, profileKey: 'jonas', account: jonas });
  await open();
  assert.equal(await page.inputValue('textarea[name=text]'), '');
  await page.keyboard.press('Escape');
});
