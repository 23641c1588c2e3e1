// The copy of the backups on the owner's PC: what the owner wants of it, and what the PC last told. The PC isn't always
// there. So an order waits until it has been answered, and one that nobody took within a day counts no longer.
import { boolean, exactOptional, nullable, number, object, picklist, string } from 'valibot';
import type { BackupWindowPolicy } from '../../app/shared/console/backup-window.ts';
import { isFresh } from '../../app/shared/console/formats.ts';
import {
  type LocalMirrorState,
  MIRROR_BUDGETS,
  MIRROR_ORDERS,
  type MirrorCommand,
  type MirrorOrder,
  type MirrorValues,
} from '../../app/shared/console/mirror-actions.ts';
import { takesOrder } from '../../app/shared/console/mirror-rules.ts';
import type { StorageReport } from '../../app/shared/console/storage-actions.ts';
import { check } from '../actions.ts';
import type { BackgroundWork } from '../background-work.ts';
import { healthOfSpace } from '../disk.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import { scheduleEvery } from '../schedule.ts';
import { whole } from '../schemas.ts';
import { seconds } from '../seconds.ts';
import { changedMeanwhile, type Setting } from '../settings.ts';
import { type AskPc, type PcReport, pcReport } from './pc.ts';

/** In seconds. */
const DAY = 86_400;
const POLL_INTERVAL = 60_000;

const budget = (name: keyof typeof MIRROR_BUDGETS) => whole(MIRROR_BUDGETS[name].min, MIRROR_BUDGETS[name].max);
export const mirrorValues = object({
  enabled: boolean(),
  transferKiBps: budget('transferKiBps'),
  sessionSeconds: budget('sessionSeconds'),
  verifySeconds: budget('verifySeconds'),
  batchObjects: budget('batchObjects'),
  batchSeconds: budget('batchSeconds'),
  cooldownSeconds: budget('cooldownSeconds'),
});
const START: MirrorValues = {
  enabled: false,
  transferKiBps: 1024,
  sessionSeconds: 600,
  verifySeconds: 1800,
  batchObjects: 4,
  batchSeconds: 45,
  cooldownSeconds: 900,
};

const orders = object({
  /** Set since the owner paused or cancelled: nothing starts by itself. */
  held: boolean(),
  waiting: nullable(
    object({
      id: string(),
      action: picklist(MIRROR_ORDERS),
      at: number(),
      snapshotId: exactOptional(string()),
      /** What `held` was before, should the owner take the order back. */
      held: boolean(),
    }),
  ),
  last: nullable(
    object({
      id: string(),
      action: picklist(MIRROR_ORDERS),
      state: picklist(['accepted', 'completed', 'rejected', 'cancelled-before-delivery']),
      at: number(),
    }),
  ),
});
const receivedReport = object({ at: number(), report: nullable(pcReport) });

/** These orders begin work, for which there are hours. */
const WAIT_FOR_HOURS: readonly MirrorOrder[] = ['start', 'resume', 'verify'];

export interface Mirror extends BackgroundWork {
  readonly settings: Setting<MirrorValues>;
  /** The whole state but for whether the reader may change it. */
  state(): Omit<LocalMirrorState, 'canEdit'>;
  /** What the PC last told of its own disks. */
  local(): StorageReport['local'];
  /** Refuses those who looked at an older state. */
  order(command: MirrorCommand): void;
  /** Tells the PC what is wanted, and hears how far it is. */
  look(): Promise<void>;
}

type Parts = Pick<Ground, 'settings' | 'clock'> & {
  readonly pc?: AskPc | undefined;
  /** Tells when backups may run; absent while nobody knows. */
  readonly policy?: (() => BackupWindowPolicy) | undefined;
  /** Whether the server has this backup, whole. */
  has?(snapshotId: string): boolean;
};

export function openMirror({ settings: allSettings, clock, pc, policy, has = () => true }: Parts): Mirror {
  const settings = allSettings.of('mirror', mirrorValues, START);
  const control = allSettings.of('mirror-orders', orders, { held: false, waiting: null, last: null });
  const latestReport = allSettings.of('mirror-report', receivedReport, { at: 0, report: null });
  const currentSeconds = () => seconds(clock.now());
  /** The id of an order that the PC may have, while nobody knows whether it does. */
  let handedOverOrder: string | undefined;
  let asking: Promise<void> | undefined;

  const isExpired = ({ at }: { readonly at: number }) => currentSeconds() - at > DAY;
  const mustWait = (action: MirrorOrder) => WAIT_FOR_HOURS.includes(action) && !policy?.().eligible;
  const change = (changes: Parameters<typeof control.change>[1]) =>
    void control.change(control.now().revision, changes);

  function takeBack({ commandId }: MirrorCommand): void {
    const { waiting } = control.now().values;
    if (!waiting || waiting.id !== commandId) throw changedMeanwhile();
    if (handedOverOrder === waiting.id) {
      throw Refused.of('Der PC hat diesen Auftrag vielleicht schon. Warte auf seine nächste Meldung.', 409);
    }
    const { id, action, held } = waiting;
    change({ held, waiting: null, last: { id, action, state: 'cancelled-before-delivery', at: currentSeconds() } });
  }

  function hear(report: PcReport): void {
    latestReport.change(latestReport.now().revision, { at: currentSeconds(), report });
    const { waiting, last } = control.now().values;
    const { answer } = report;
    const answered = answer && [waiting, last].find((each) => each?.id === answer.id);
    if (!answered || (last?.id === answer.id && last.state === answer.state)) return;
    const { id, action } = answered;
    change({
      waiting: waiting?.id === id ? null : waiting,
      last: { id, action, state: answer.state, at: currentSeconds() },
    });
  }

  async function ask(pc: AskPc): Promise<void> {
    const { held, waiting } = control.now().values;
    const goes = waiting && !isExpired(waiting) && !mustWait(waiting.action) ? waiting : undefined;
    const { revision, values } = settings.now();
    const orderBefore = handedOverOrder;
    handedOverOrder = goes?.id ?? orderBefore;
    const order = goes && {
      id: goes.id,
      action: goes.action,
      ...(goes.snapshotId && { snapshotId: goes.snapshotId }),
    };
    const report = await pc({ settings: { ...values, revision }, policy: policy?.(), held, order });
    // The PC isn't there: it got no order now.
    if (!report) handedOverOrder = orderBefore;
    else hear(check(pcReport, report));
  }

  const asks = scheduleEvery(
    () => mirror.look(),
    () => POLL_INTERVAL,
  );
  const mirror: Mirror = {
    settings,
    state() {
      const { revision, values } = control.now();
      const { held, waiting, last } = values;
      const { at, report } = latestReport.now().values;
      const isLate = waiting ? isExpired(waiting) : false;
      const saved = settings.now();
      return {
        note: pc
          ? 'Der PC holt sich eine fertige Systemsicherung vom Server und prüft sie vollständig.'
          : 'Mit diesem Server ist kein PC verbunden. Aufträge bleiben vorgemerkt und verfallen nach einem Tag.',
        ...(policy && { executionPolicy: policy() }),
        settings: { ...saved.values, revision: saved.revision },
        ...(report?.worker && { worker: report.worker }),
        fresh: at > 0 && isFresh(at, currentSeconds()),
        ...(at > 0 && { lastSeenAt: at }),
        manualHold: held,
        ...(waiting && { desired: { action: waiting.action, issuedAt: waiting.at, commandId: waiting.id } }),
        ...(isLate && { commandExpired: true }),
        ...(waiting && !isLate && mustWait(waiting.action) && { delivery: 'policy-deferred' }),
        ...(last && { lastCommand: { action: last.action, ackState: last.state, ackAt: last.at } }),
        controlRevision: revision,
      };
    },
    local() {
      const { at, report } = latestReport.now().values;
      const { volumes = [], groups = [] } = report ?? {};
      return {
        fresh: at > 0 && isFresh(at, currentSeconds()),
        at: at || null,
        volumes: volumes.map((volume) => ({ ...volume, health: healthOfSpace(volume.freePercent) })),
        groups,
      };
    },
    order(command) {
      const { revision, values } = control.now();
      if (command.controlRevision !== revision) throw changedMeanwhile();
      if (command.command === 'cancel-pending') return takeBack(command);
      const { command: action, snapshotId } = command;
      const { held, waiting } = values;
      if (waiting && !isExpired(waiting)) throw Refused.of('Es wartet schon ein Auftrag auf den PC.', 409);
      const worker = latestReport.now().values.report?.worker;
      const isSame =
        command.jobId === (worker?.jobId ?? null) &&
        command.revision === (worker?.revision ?? null) &&
        command.runNonce === (worker?.runNonce ?? null) &&
        command.commandId === waiting?.id &&
        (action === 'start' || snapshotId === worker?.snapshotId);
      if (!isSame || !takesOrder(worker ?? undefined, action)) throw changedMeanwhile();
      if (action === 'start' && !(snapshotId && has(snapshotId))) {
        throw Refused.of('Diese Sicherung gibt es nicht mehr.', 404);
      }
      const isStop = action === 'pause' || action === 'cancel';
      const goesOn = action === 'start' || action === 'resume';
      change({
        held: isStop || (held && !goesOn),
        waiting: { id: newId(), action, at: currentSeconds(), ...(snapshotId && { snapshotId }), held },
      });
    },
    look() {
      if (!pc) return Promise.resolve();
      asking ??= ask(pc).finally(() => (asking = undefined));
      return asking;
    },
    begin() {
      if (pc) asks.begin();
    },
    close: asks.close,
  };
  return mirror;
}
