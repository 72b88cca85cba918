/** What an editor's timeline calls a Live and a Multicam chapter: its names are older than the user's. */
export const TIMELINE_KIND = { live: 'uncut', multicam: 'live' } as const;
