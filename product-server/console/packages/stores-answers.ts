// What operators are answered about the extension's packages and the browsers' stores.
import { boolean, maxLength, object, picklist, pipe, string } from 'valibot';
import type { Platform } from '../../../app/shared/browsers/extension-messages.ts';
import { EXTENSION_PROTOCOL } from '../../../app/shared/browsers/extension-protocol.ts';
import { BUILT, isNewer, officialDefaults } from '../../../app/shared/browsers/plugin-versions.ts';
import { shipped, storeUrl } from '../../../app/shared/browsers/stores.ts';
import { secondsOf } from '../../../app/shared/console/formats.ts';
import {
  BASELINE_LENGTHS,
  BASELINE_STORES,
  EXTENSION_PACKAGES,
  type ResubmissionPacket,
  type STORES_ACTIONS,
  type StoreEntry,
  type StoresActions,
  type SubmissionBaseline,
} from '../../../app/shared/console/stores-actions.ts';
import type { ExtensionPackage } from '../../browsers/extension-packages.ts';
import { changesBetween, speaksAll } from '../../browsers/package-changes.ts';
import { contentsOf, type PackageContents } from '../../browsers/package-contents.ts';
import type { Ground } from '../../endpoint.ts';
import { whole } from '../../schemas.ts';
import { seconds } from '../../seconds.ts';
import type { Area } from '../console-answers.ts';
import { openBaselines } from './baselines.ts';
import { GUIDE, packageFile, packetFile, STORES, sizeOf } from './submission.ts';

const AUTOMATIC = 'Die Browser erneuern das Plugin selbst, sobald ihr Store eine Version freigibt.';
/** When somebody last looked into each store. */
const CHECKED: Readonly<Record<Platform, unknown>> = {
  chromium: shipped.chromePublishedCheckedAt,
  firefox: shipped.firefoxPublishedCheckedAt,
};
const BROWSERS = { chromium: 'chrome', firefox: 'firefox' } as const;

const text = (key: keyof typeof BASELINE_LENGTHS) => pipe(string(), maxLength(BASELINE_LENGTHS[key]));
const addressOf = ({ sha256 }: ExtensionPackage, file: string) => `${EXTENSION_PACKAGES}${sha256}/${file}`;

function stateOf(prepared: string | undefined, published: string | null, baseline: SubmissionBaseline): string {
  if (published && !(prepared && isNewer(prepared, published))) return 'published';
  if (baseline.known && !(published && !isNewer(baseline.version, published))) return 'submitted';
  return prepared ? 'prepared' : 'not-submitted';
}

export function storesArea(ground: Ground): Area<StoresActions, typeof STORES_ACTIONS> {
  const { clock, extensions } = ground;
  const baselines = openBaselines(ground);

  /** Gives what the package holds that the baseline names: without a checksum, the newest of that version. */
  async function handedIn(platform: Platform, { version, packageSha256 }: SubmissionBaseline) {
    const digest = packageSha256.toLowerCase();
    const found = (await extensions.kept()).find(
      (each) => each.platform === platform && each.version === version && (!digest || each.sha256 === digest),
    );
    const archive = found && (await extensions.read(found));
    return archive && contentsOf(archive);
  }

  async function resubmission(
    extensionPackage: ExtensionPackage,
    baseline: SubmissionBaseline,
    contents: PackageContents | undefined,
  ): Promise<ResubmissionPacket> {
    const baselineContents = baseline.known ? await handedIn(extensionPackage.platform, baseline) : undefined;
    const images = contents?.icons.flatMap(({ file, bytes }) => {
      const size = sizeOf(bytes);
      return size ? [{ file, ...size, kind: 'Symbol' }] : [];
    });
    return {
      verified: contents !== undefined && speaksAll(contents) && images?.length === contents.icons.length,
      metadata: { pluginVersion: extensionPackage.version, images: images ?? [] },
      ...(baselineContents && contents
        ? { selectedDelta: { baselineVersion: baseline.version, notes: changesBetween(baselineContents, contents) } }
        : { deltaState: baseline.known ? 'package-missing' : 'baseline-unknown' }),
      downloadUrl: addressOf(extensionPackage, packetFile(extensionPackage)),
      ...(contents && { instructionsUrl: addressOf(extensionPackage, GUIDE) }),
    };
  }

  async function entryOf(platform: Platform): Promise<StoreEntry> {
    const preparedPackage = await extensions.prepared(platform);
    const archive = preparedPackage && (await extensions.read(preparedPackage));
    const contents = archive && contentsOf(archive);
    const { revision, values: baseline } = baselines.of(platform);
    const published = officialDefaults()[platform];
    const state = stateOf(preparedPackage?.version, published, baseline);
    const checkedAt = secondsOf(CHECKED[platform]);
    const store = storeUrl(BROWSERS[platform]);
    // Nobody hands in the same version twice.
    const isNext =
      preparedPackage && state !== 'published' && !(baseline.known && baseline.version === preparedPackage.version);
    const { name, platform: browsers } = STORES[platform];
    const { protocolVersion, capabilityVersion, capabilities } = EXTENSION_PROTOCOL;
    return {
      id: platform,
      name,
      platform: browsers,
      state,
      downloadVersion: BUILT[platform],
      baselineRevision: revision,
      submissionBaseline: baseline,
      ...(published && { publishedStoreVersion: published }),
      ...(checkedAt !== null && { checkedAt }),
      ...(store ? { storeUrl: store } : { note: 'In diesem Store gibt es noch keinen Eintrag.' }),
      ...(preparedPackage && {
        preparedVersion: preparedPackage.version,
        package: {
          bytes: preparedPackage.bytes,
          verified: archive !== undefined,
          sha256: preparedPackage.sha256,
          url: addressOf(preparedPackage, packageFile(preparedPackage)),
        },
      }),
      ...(contents && {
        interface: {
          locales: Object.keys(contents.texts),
          localeSelection: 'browser-or-popup',
          wireProtocol: protocolVersion,
          capabilityVersion,
          capabilities,
        },
      }),
      ...(preparedPackage && isNext && { resubmission: await resubmission(preparedPackage, baseline, contents) }),
      ...(preparedPackage && contents && !isNext && { instructionsUrl: addressOf(preparedPackage, GUIDE) }),
    };
  }

  return {
    answers: {
      'admin-stores': {
        takes: object({}),
        run: async () => ({
          at: seconds(clock.now()),
          automaticUpdates: AUTOMATIC,
          stores: await Promise.all(BASELINE_STORES.map(entryOf)),
          baselineHistory: baselines.history(),
        }),
      },
      'admin-store-baseline-save': {
        takes: object({
          store: picklist(BASELINE_STORES),
          known: boolean(),
          version: text('version'),
          submittedOn: pipe(string(), maxLength(10)),
          evidence: text('evidence'),
          packageSha256: text('packageSha256'),
          revision: whole(1, Number.MAX_SAFE_INTEGER),
        }),
        run({ store, revision, ...baseline }, { log }) {
          const target = { kind: 'setting', id: `submission-${store}` };
          log(target);
          const { before, after } = baselines.save(store, revision, baseline);
          // The proof isn't logged: it is in the owner's own words.
          const told = ({ evidence: _, ...rest }: SubmissionBaseline) => rest;
          log(target, told(before), told(after));
          return {};
        },
      },
    },
  };
}
