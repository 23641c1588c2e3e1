// What the owner hears of the server's storage, in the header.
import { textOf } from '../../../../shared/console/service-state.ts';
import type { Health } from '../../../../shared/console/shell-actions.ts';
import { fieldsOf } from '../../../../shared/is-record.ts';
import { healthWord } from './page-health.ts';

export interface StorageWarning {
  readonly health: Health;
  readonly words: string;
  readonly count: number;
  /** The alerts' texts, one a line. */
  readonly messages: string;
}

export function storageWarning({ health, alerts }: Readonly<Record<string, unknown>>): StorageWarning | undefined {
  if (!Array.isArray(alerts) || alerts.length === 0) return undefined;
  return {
    health: healthWord(health) ?? 'ok',
    words: health === 'critical' ? 'Speicher kritisch' : 'Speicherhinweis',
    count: alerts.length,
    messages: alerts.map((alert) => textOf(fieldsOf(alert).message)).join('\n'),
  };
}
