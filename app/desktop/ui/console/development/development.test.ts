import { test } from 'node:test';
import { inspect, openConsole } from '../../../../../tests/console.ts';
import { workspace } from '../../../../../tests/working-state.ts';

test('the owner sees what is open before a publication', async (t) => {
  const console = await openConsole({
    page: 'development',
    served: true,
    answers: { workspace: { workspace: workspace() } },
  });
  t.after(console.close);
  await console.page.getByText('3 offene Punkte vor der Veröffentlichung').waitFor();
  await inspect(console, 'development');
});
