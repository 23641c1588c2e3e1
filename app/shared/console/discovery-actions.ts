// What search engines read about Tivora, and notes on a use of blockchains that is switched off. Both are one record.
import type { Traits } from '../action-traits.ts';
import type { Language } from '../texts/language.ts';
import { rightsIn } from './rights.ts';

/** How many characters each text for search engines may have. */
export const SEO_LENGTHS = { keywords: 1000, title: 180, description: 500 } as const;
export const PURPOSE_LENGTH = 500;

/** An empty title or description leaves the home page its own. */
export type SeoLanguageEntry = Readonly<Record<keyof typeof SEO_LENGTHS, string>>;
export type SeoLanguages = Readonly<Record<Language, SeoLanguageEntry>>;

export const NETWORKS = {
  undecided: 'Noch keine Auswahl',
  'testnet-research': 'Nur Testnetz recherchieren',
  'private-research': 'Private Umgebung recherchieren',
} as const;

export interface BlockchainPlan {
  readonly enabled: false;
  readonly publicProofs: false;
  readonly purpose: string;
  readonly network: keyof typeof NETWORKS;
}

export const CHECKS = {
  title: 'Titel',
  description: 'Beschreibung',
  canonical: 'Canonical',
  hreflang: 'Hreflang',
} as const;

export interface InspectedPage {
  readonly language: Language;
  readonly file: string;
  readonly health: 'ok' | 'attention';
  readonly checks: Readonly<Record<keyof typeof CHECKS, boolean>>;
}

export interface SiteDiscovery {
  readonly settings: {
    readonly revision: number;
    /** 0 when nobody ever saved. */
    readonly updatedAt: number;
    readonly languages: SeoLanguages;
    readonly blockchain: BlockchainPlan;
  };
  readonly canEdit: boolean;
  readonly inspection: { readonly scope: string; readonly at: number; readonly pages: readonly InspectedPage[] };
  readonly at: number;
}

export interface DiscoveryActions {
  'admin-site-discovery': { in: object; out: SiteDiscovery };
  'admin-site-discovery-save': {
    in:
      | { readonly section: 'seo'; readonly revision: number; readonly languages: SeoLanguages }
      | { readonly section: 'blockchain'; readonly revision: number; readonly blockchain: BlockchainPlan };
    out: SiteDiscovery;
  };
}

const feature = rightsIn('feature');

export const DISCOVERY_ACTIONS = {
  'admin-site-discovery': { ...feature('admin', 'Suchmaschinentexte ansehen'), again: true },
  'admin-site-discovery-save': feature('owner', 'Suchmaschinentexte ändern'),
} as const satisfies Traits<DiscoveryActions>;
