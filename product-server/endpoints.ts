// Every group of actions that the server answers: a new one gets its line here.
import { openAccount } from './account/actions.ts';
import { openStopPage } from './account/invitations.ts';
import { openSiteActivity } from './browsers/site-activity.ts';
import { openChat } from './chat/actions.ts';
import { openArchiveMedia } from './console/archive-answers.ts';
import { openAppDownloads } from './console/packages/downloads-answers.ts';
import { openExtensionFiles } from './console/packages/extension-files.ts';
import { openPreviews } from './console/review/previews.ts';
import { openReview } from './console/review/review-endpoint.ts';
import { openAccess } from './console/served-console.ts';
import { openPageDownloads } from './console/storage/page-backups.ts';
import type { OpenEndpoint } from './endpoint.ts';
import { openGround } from './ground.ts';
import { openCancellationPage } from './membership/cancellation-page.ts';
import { openPaymentPages } from './membership/payment-pages.ts';
import { openLayers } from './server-actions.ts';
import { openFeedback } from './support/feedback.ts';
import { openNewsStopPage } from './updates/release-news.ts';
import { openUsage } from './usage/actions.ts';

/** What people try out in a preview meets a server of its own, with all that web pages ask. */
export const openPreviewsWithTrial: OpenEndpoint = (ground) =>
  openPreviews(ground, { openGround, endpoints: [openAccount, openLayers, openCancellationPage] });

export const ENDPOINTS: readonly OpenEndpoint[] = [
  openChat,
  openAccount,
  openStopPage,
  openNewsStopPage,
  openPaymentPages,
  openCancellationPage,
  openLayers,
  openSiteActivity,
  openUsage,
  openFeedback,
  openAccess,
  openArchiveMedia,
  openPageDownloads,
  openReview,
  openPreviewsWithTrial,
  openAppDownloads,
  openExtensionFiles,
];
