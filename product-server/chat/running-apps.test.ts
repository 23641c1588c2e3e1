import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createRunningApps } from './running-apps.ts';

test('extensions and versions that somebody makes up stay few, and push no real one out', () => {
  const apps = createRunningApps({ now: () => 0, steady: () => 0 });
  const real = { instance: 'b', version: '0.38.16', platform: 'firefox' };
  for (const run of ['Mira’s', 'Jonas’', 'a school’s']) {
    apps.heard(run, '1.9.0', 'win32');
    apps.with(run, [{ ...real, instance: run }]);
  }
  for (let poll = 0; poll < 300; poll++) {
    apps.heard(`stranger ${poll}`, `0.${poll}`);
    const plugins = Array.from({ length: 20 }, (_, number) => {
      return { instance: `${poll} ${number}`, version: `${poll}.${number}`, platform: 'x' };
    });
    apps.with('stranger', plugins);
  }
  const { total, versions, plugins } = apps.parts();
  assert.deepEqual([total, versions.length, plugins.length], [303, 50, 21]);
  assert.deepEqual([versions[0]?.count, plugins[0]?.version, plugins[0]?.count], [3, real.version, 3]);
  assert.equal(apps.now().versions.length, 50);
  for (let poll = 0; poll < 300; poll++) apps.left(`stranger ${poll}`);
  apps.left('stranger');
  assert.deepEqual([apps.parts().total, apps.parts().plugins.length], [3, 1]);
});
