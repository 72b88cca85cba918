/** The name of whatever is handed to a customer: the wedding's date, what it is, and its round. */

export interface DeliveryMetadata {
  weddingDate?: unknown;
  projectName?: unknown;
  /** Media files; a folder of theirs may tell the date. */
  paths?: string[];
  label?: unknown;
  round?: unknown;
}

const ISO_DATE = /(?<!\d)(20\d\d)-(\d\d)-(\d\d)(?!\d)/;
const DAY_FIRST = /(?<!\d)(\d{1,2})[./-](\d{1,2})[./-](20\d\d|\d\d)(?!\d)/;

/** The date in a text as DD.MM.YYYY, or the empty text. Month-first dates are not guessed at. */
export const datePart = (text: unknown): string => {
  const value = String(text ?? '');
  const iso = ISO_DATE.exec(value);
  const [year = Number.NaN, month = 0, day = 0] = iso
    ? iso.slice(1).map(Number)
    : (DAY_FIRST.exec(value)?.slice(1).reverse().map(Number) ?? []);
  const fullYear = year < 100 ? 2000 + year : year;
  const date = new Date(Date.UTC(fullYear, month - 1, day));
  if (date.getUTCMonth() !== month - 1 || date.getUTCDate() !== day) return '';
  return `${String(day).padStart(2, '0')}.${String(month).padStart(2, '0')}.${fullYear}`;
};

const foldersOf = (path: string): string[] => path.split(/[\\/]/).slice(0, -1).reverse();

/**
 * Disks take names of 255 bytes, and a character has up to three: with a longer one a film would be
 * rendered, and lost at its very end.
 */
const LONGEST_TITLE = 75;

const titleOf = (label: unknown): string => {
  const title = String(label ?? '')
    .replace(/\b(zaze|hupa|huppah|chuppah)\b/gi, 'Ceremony')
    .replace(/\s*Multicam\b/gi, '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: file names cannot hold them
    .replace(/[\\/:*?"<>|\u0000-\u001f]/g, '')
    .trim();
  // A smiley is two characters, and half of it none.
  const cut = title.slice(0, LONGEST_TITLE).replace(/[\ud800-\udbff]$/, '');
  return cut.trim() || 'Film';
};

export const deliveryName = ({
  weddingDate,
  projectName,
  paths,
  label = 'Film',
  round,
}: DeliveryMetadata = {}): string => {
  const dated = [weddingDate, projectName, ...(paths ?? []).flatMap(foldersOf)];
  const date = dated.map(datePart).find(Boolean);
  const number = Number(round);
  return [date, titleOf(label), number > 0 && `Round ${number}`].filter(Boolean).join(' - ');
};
