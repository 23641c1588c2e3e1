// How the service runs, which owners set: one record for all of it, changed a group at a time.
import type { Traits } from '../action-traits.ts';

/** By their keys: switches, and numbers within their bounds. Times of day are their minute in Berlin. */
export type OperatingValues = Readonly<Record<string, boolean | number>>;
export type OperatingSettings = OperatingValues & { readonly revision: number };

/** Each of them has its row in `product-server/console/operating.ts`. */
export type OperatingGroup = 'control' | 'releaseMail';

export interface OperatingActions {
  'admin-feature-save': {
    in: {
      readonly group: OperatingGroup;
      readonly revision: number;
      /** All of the group's. */
      readonly values: OperatingValues;
      /** Where something goes on that only the owner's password turns on. */
      readonly password?: string;
    };
    out: {
      readonly settings: OperatingSettings;
      /** From when on the change counts. */
      readonly applies: string;
    };
  };
}

export const OPERATING_ACTIONS = {
  'admin-feature-save': {
    for: 'operator',
    from: 'owner',
    label: 'Betriebseinstellungen ändern',
    category: 'feature',
  },
} as const satisfies Traits<OperatingActions>;
