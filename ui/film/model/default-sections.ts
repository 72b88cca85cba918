/**
 * A fixed, ordered list of film sections, each with a color and a share.
 */
export interface DefaultSection {
  id: string;
  name: string;
  color: string;
  /** Share of the film in per cent. */
  pct: number;
}

/**
 * The shares add up to 100 (20 + 30 + 10 + 15 + 25); keep that sum when one changes.
 */
export const DEFAULT_SECTIONS: readonly DefaultSection[] = [
  { id: 'preparation', name: 'Preparation', color: '#38BDF8', pct: 20 },
  { id: 'outdoor', name: 'Outdoor', color: '#FB923C', pct: 30 },
  { id: 'reception', name: 'Reception', color: '#34D399', pct: 10 },
  { id: 'ceremony', name: 'Ceremony', color: '#F87171', pct: 15 },
  { id: 'party', name: 'Party', color: '#C084FC', pct: 25 },
];
