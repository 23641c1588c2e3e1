// What is asked of Second Layers, and of what goes on at their pages. Times are Unix seconds.

import type { Traits } from '../action-traits.ts';
import type { ShareKind } from '../addresses/share-target.ts';
import type { PersonBadges } from '../membership/badges.ts';
import type { LayerTarget } from '../workspace/workspace.ts';
import { BOARD_ACTIONS, type BoardActions } from './board-actions.ts';
import type { LayerLayout } from './layer-contents.ts';
import { MEETING_ACTIONS, type MeetingActions } from './meeting-actions.ts';
import type { RatingSummary } from './ratings.ts';
import { WRITING_ACTIONS, type WritingActions } from './writing-actions.ts';

/** What the account tells others of itself, and what it wants to hear of. */
export interface LayerPreferences {
  /** Without this, nothing of the account's presence shows. */
  readonly visible: boolean;
  readonly websiteVisible: boolean;
  readonly layerVisible: boolean;
  readonly shareActivity: boolean;
  readonly replies: boolean;
  readonly mentions: boolean;
  readonly messages: boolean;
  readonly invitations: boolean;
}

export interface OpenedLayer {
  readonly layer: { readonly id: string; readonly url: string; readonly title: string };
  /** Changes with everything that its readers could see. */
  readonly revision: number;
  /** The board as the signed-in reader arranged it. */
  readonly layout: LayerLayout | null;
  /** What people think of the page itself. */
  readonly stars?: RatingSummary;
  /** What the signed-in reader wants shown, and wants to hear of. */
  readonly prefs?: LayerPreferences;
}

/** Where one device is at this moment. Each report takes the place of the one before. */
export interface PresenceReport {
  readonly device: string;
  readonly activity?: readonly { readonly layer: string; readonly place: 'layer' | 'website' | 'chat' }[];
  readonly chatOnline?: boolean;
  /** The layers of the open web pages, and those that are open themselves. */
  readonly website: readonly string[];
  readonly layer: readonly string[];
}

export interface ActivityNotification extends PersonBadges {
  readonly id: string;
  /** A `NotificationKind`, or that of a newer server. */
  readonly kind: string;
  /** The other one has accepted a friendship. */
  readonly accepted?: true;
  readonly seen: boolean;
  readonly actor: string;
  readonly username: string;
  readonly created: number;
  readonly conversation: string;
  readonly conversationType: string;
  readonly layer: string;
  readonly content: string;
  /** The comment that answers, or that names somebody. Empty where the item itself does. */
  readonly comment: string;
}

export interface RankedPlace {
  readonly title: string;
  readonly host: string;
  readonly url: string;
  readonly scope: 'page' | 'site';
  readonly count: number;
}

export interface RecentItem {
  readonly type: 'post' | 'review' | 'image' | 'video' | 'level';
  readonly id: string;
  readonly url: string;
  readonly title: string;
  readonly layerTitle: string;
  readonly created: number;
  /** Who has reached a new level, and what that brought. */
  readonly user?: string;
  readonly achievement?: {
    readonly groupChanged: boolean;
    readonly achievements: readonly { readonly label: string }[];
    readonly newFeatures: readonly { readonly label: string }[];
  };
}

/** What goes on everywhere. */
export interface DashboardStats {
  readonly at: number;
  readonly registered: number;
  readonly contributions: number;
  readonly connections: {
    readonly registeredOnline: number;
    readonly guestsOnline: number;
    readonly totalOnline: number;
    readonly visibleOnline: number;
    readonly topChats: readonly RankedPlace[];
  };
  /** Comes from servers that don't tell `topChats`. */
  readonly topUsers?: readonly RankedPlace[];
  readonly topContributions: readonly RankedPlace[];
  readonly recent: readonly RecentItem[];
  /** What goes on at each page, by its layer. */
  readonly pageStats: Readonly<Record<string, { readonly online: number; readonly posts: number }>>;
}

type Share = { readonly kind: ShareKind; readonly id: string };

export interface LayerActions extends BoardActions, WritingActions, MeetingActions {
  /** Opens a page's layer by its address, or by its id one that somebody has opened before. */
  open: {
    in: {
      readonly url?: string;
      readonly title?: string;
      readonly layer?: string;
      /** The layer is only looked up: the window doesn't show it. */
      readonly unseen?: true;
    };
    out: OpenedLayer;
  };
  'layer-revision': { in: { readonly layer: string }; out: Pick<OpenedLayer, 'revision'> };
  'layer-release': { in: { readonly layer: string }; out: object };
  /** Answers with what the account wants shown: that may have been changed on another device. */
  presence: { in: PresenceReport; out: Pick<OpenedLayer, 'prefs'> };
  'anonymous-mode': { in: { readonly value: boolean; readonly device: string }; out: object };
  /** Changes the preferences that are given, and answers with all. */
  prefs: { in: { readonly prefs: Partial<LayerPreferences> }; out: { readonly prefs: LayerPreferences } };
  notifications: {
    in: { readonly offset?: number };
    out: {
      readonly items: readonly ActivityNotification[];
      readonly more: boolean;
      readonly unread: number;
      /**
       * How many of them are answers and mentions: these stand in Second Layers, all others with people and
       * conversations.
       */
      readonly unreadInLayers: number;
    };
  };
  /** Makes a link to what everybody may see, and to nothing else. */
  'public-share-link': { in: Share; out: { readonly url: string; readonly preview: { readonly title: string } } };
  'public-share-resolve': { in: Share; out: { readonly target: LayerTarget } };
  dashboard: { in: { readonly pageIds: readonly string[] }; out: DashboardStats };
}

export const LAYER_ACTIONS = {
  ...BOARD_ACTIONS,
  ...WRITING_ACTIONS,
  ...MEETING_ACTIONS,
  open: { for: 'anybody' },
  'layer-revision': { for: 'member', again: true },
  'layer-release': { for: 'member', again: true },
  presence: { for: 'member', by: 'app' },
  'anonymous-mode': { for: 'member', by: 'app' },
  prefs: { for: 'member' },
  notifications: { for: 'member', again: true },
  'public-share-link': { for: 'anybody', again: true },
  'public-share-resolve': { for: 'anybody', again: true },
  dashboard: { for: 'anybody', again: true },
} satisfies Traits<LayerActions>;
