// What the product server tells a browser's extension of a page, and by which names both know it.

export interface PageNames {
  readonly layer: string;
  readonly page: string;
  readonly site: string;
  readonly url: string;
}

export const COUNTS = [
  'browserOnline',
  'websiteOnline',
  'posts',
  'photos',
  'videos',
  'reviews',
  'comments',
  'layerOnline',
  'pageOnline',
  'siteOnline',
  'otherBrowsers',
] as const;
export type Count = (typeof COUNTS)[number];

export interface SiteActivity {
  readonly ok: true;
  /** The page's Second Layer has something in it. */
  readonly hasContent: boolean;
  readonly chatAvailable: boolean;
  readonly counts: Readonly<Record<Count, number>>;
}
