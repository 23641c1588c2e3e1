// What operators are answered about search engines and the plan for blockchains.
import { literal, number, object, variant } from 'valibot';
import type { DISCOVERY_ACTIONS, DiscoveryActions, SiteDiscovery } from '../../app/shared/console/discovery-actions.ts';
import { inEachLanguage } from '../../app/shared/texts/language.ts';
import type { Ground } from '../endpoint.ts';
import { seconds } from '../seconds.ts';
import type { Area } from './console-answers.ts';
import { discoveryOf, inspect, LANGUAGE_SCHEMA, PLAN_SCHEMA } from './discovery.ts';
import type { Operator } from './operators.ts';

const SCOPE = 'Geprüft wird, was der Server für diese vier Seiten wirklich ausliefert.';
const OFF = { enabled: false, publicProofs: false } as const;

export function discoveryArea({ settings, clock, sitePage }: Ground): Area<DiscoveryActions, typeof DISCOVERY_ACTIONS> {
  const discovery = discoveryOf(settings);
  const target = { kind: 'setting', id: 'site-discovery' };

  function state({ rights }: Pick<Operator, 'rights'>, pages: SiteDiscovery['inspection']['pages']): SiteDiscovery {
    const { revision, values, changed } = discovery.now();
    const { blockchain, ...languages } = values;
    const at = seconds(clock.now());
    return {
      settings: { revision, updatedAt: seconds(changed), languages, blockchain: { ...OFF, ...blockchain } },
      canEdit: rights.effective['admin-site-discovery-save'],
      inspection: { scope: SCOPE, at, pages },
      at,
    };
  }
  async function health() {
    const pages = await inspect(sitePage);
    const isWhole = pages.every((page) => page.health === 'ok');
    return { health: isWhole ? 'ok' : 'attention', checkedAt: seconds(clock.now()) } as const;
  }

  return {
    answers: {
      'admin-site-discovery': {
        takes: object({}),
        run: async (_, operator) => state(operator, await inspect(sitePage)),
      },
      'admin-site-discovery-save': {
        takes: variant('section', [
          object({
            section: literal('seo'),
            revision: number(),
            languages: object(inEachLanguage(() => LANGUAGE_SCHEMA)),
          }),
          object({
            section: literal('blockchain'),
            revision: number(),
            blockchain: object({ enabled: literal(false), publicProofs: literal(false), ...PLAN_SCHEMA.entries }),
          }),
        ]),
        async first(discoveryChange, operator) {
          operator.log(target);
          // Whether a page has a text doesn't depend on what that says.
          const pages = await inspect(sitePage);
          return () => {
            const { purpose, network } =
              discoveryChange.section === 'blockchain' ? discoveryChange.blockchain : discovery.now().values.blockchain;
            const changes =
              discoveryChange.section === 'seo' ? discoveryChange.languages : { blockchain: { purpose, network } };
            const { before, after } = discovery.change(discoveryChange.revision, changes);
            operator.log(target, before, after);
            return state(operator, pages);
          };
        },
      },
    },
    health: { seo: health, blockchain: () => ({ health: 'ok', checkedAt: seconds(clock.now()) }) },
  };
}
