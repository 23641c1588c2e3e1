// Two of the sidebar's groups are no browser. The main process and the pages know them by these ids.

/** The pages that were added by hand. */
export const MANUAL = 'manual';
/** The favourites stand among the groups. */
export const FAVOURITES = 'workspace-favorites';
