// What owners are answered about levels' rights, proposals for addresses, and mails.
import { boolean, exactOptional, maxLength, number, object, pipe, string } from 'valibot';
import {
  ADDRESS_KEY_LENGTH,
  type FEATURES_ACTIONS,
  type FeaturesActions,
  MOST_ADDRESS_REQUESTS,
} from '../../../app/shared/console/features-actions.ts';
import { FEATURE_IDS, featureOf } from '../../../app/shared/levels/features.ts';
import { LEVEL_GROUPS } from '../../../app/shared/levels/levels.ts';
import { openAddressRequests } from '../../account/address-requests.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';
import { changedMeanwhile } from '../../settings.ts';
import type { Area } from '../console-answers.ts';
import { createMailInventory } from './mail-inventory.ts';

const column = object(Object.fromEntries(FEATURE_IDS.map((id) => [id, boolean()])));
const matrix = object(Object.fromEntries(LEVEL_GROUPS.map(({ id }) => [id, column])));

export function featuresArea(ground: Ground): Area<FeaturesActions, typeof FEATURES_ACTIONS> {
  const { addresses, levels } = ground;
  const { setting } = levels.access;
  const requests = openAddressRequests(ground);
  const mail = createMailInventory(ground);

  return {
    health: {
      mail() {
        const last = ground.lastMail?.();
        const checkedAt = seconds(ground.clock.now());
        return last?.arrived === false
          ? { health: 'critical', checkedAt, message: 'Die letzte Mail ließ sich nicht ablegen.' }
          : { health: 'ok', checkedAt };
      },
    },
    answers: {
      'admin-level-access': {
        takes: object({}),
        run() {
          const { revision, values, changed } = setting.now();
          return {
            enabled: values.enabled,
            version: revision,
            ...(changed > 0 && { updated: seconds(changed) }),
            groups: LEVEL_GROUPS,
            actions: FEATURE_IDS.map((id) => {
              const { label, minimum } = featureOf(id);
              return { id, label, minimum, basic: minimum === 0 };
            }),
            matrix: values.matrix,
          };
        },
      },
      'admin-level-save': {
        takes: object({ enabled: boolean(), version: number(), matrix }),
        run({ version, ...wanted }, { log }) {
          const target = { kind: 'setting', id: 'level-access' };
          log(target);
          const { before, after } = setting.change(version, wanted);
          log(target, before, after);
          return {};
        },
      },
      'admin-address': { takes: object({}), run: () => requests.settings },
      'admin-address-save': {
        takes: object({
          enabled: boolean(),
          key: pipe(string(), maxLength(ADDRESS_KEY_LENGTH)),
          monthlyLimit: number(),
          seen: exactOptional(object({ enabled: boolean(), monthlyLimit: number() })),
        }),
        run({ enabled, key, monthlyLimit, seen }, { log }) {
          const target = { kind: 'setting', id: 'addresses' };
          log(target);
          if (!Number.isInteger(monthlyLimit) || monthlyLimit < 1 || monthlyLimit > MOST_ADDRESS_REQUESTS) {
            throw Refused.of('Bitte eine Grenze von 1 bis 100.000 Anfragen im Monat eingeben.');
          }
          const settingsBefore = requests.settings;
          const wanted = { enabled, monthlyLimit };
          // After a lost answer, the same change comes again.
          const isOutdated = (name: keyof typeof wanted) =>
            seen && ![seen[name], wanted[name]].includes(settingsBefore[name]);
          if (isOutdated('enabled') || isOutdated('monthlyLimit')) throw changedMeanwhile();
          if (enabled && !addresses) {
            throw Refused.of(
              'Dieser Server ist mit keinem Adressdienst verbunden. Schlüssel und Grenze kannst du ausgeschaltet speichern.',
              409,
            );
          }
          if (enabled && !key.trim() && !settingsBefore.configured) {
            throw Refused.of('Hinterlege zuerst einen Schlüssel.', 409);
          }
          requests.change({ enabled, monthlyLimit, key: key.trim() });
          log(target, settingsBefore, requests.settings);
          return {};
        },
      },
      'admin-mail': { takes: object({}), run: (_, { rights }) => mail(rights.role === 'owner') },
    },
  };
}
