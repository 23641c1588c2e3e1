const SECTIONS: readonly unknown[] = ['posts', 'images', 'videos', 'reviews', 'presence', 'chat', 'page'];

/** The part of a page that the extension asks the app to open; empty for one that nobody knows. */
export const sectionIn = (value: unknown): string => (SECTIONS.includes(value) ? String(value) : '');
