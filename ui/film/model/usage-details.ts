/** What a usage event may tell beside its name, however large what it was given. */
export type UsageDetail =
  null | boolean | number | string | UsageDetail[] | { [name: string]: UsageDetail };

const DEPTH = 4;
const MOST_MEMBERS = 40;
const LONGEST_TEXT = 300;
const LONGEST_NAME = 80;

/** Undefined for what lies too deep. */
const boundedAt = (value: unknown, depth: number): UsageDetail | undefined => {
  // Comes before the depth check, so an empty value is kept as null at any depth.
  if (value === null || value === undefined) return null;
  // The outermost value has depth 0; in `{a:{b:{c:{d:1}}}}` the 1 is at depth 4, so `c` ends up as
  // an empty object.
  if (depth >= DEPTH) return undefined;
  if (typeof value === 'boolean') return value;
  if (typeof value === 'number') return Number.isFinite(value) ? value : 0;
  if (typeof value !== 'object') return String(value).slice(0, LONGEST_TEXT);
  // Items that lie too deep become null, so the others keep their positions.
  if (Array.isArray(value))
    return value.slice(0, MOST_MEMBERS).map((item) => boundedAt(item, depth + 1) ?? null);
  return Object.fromEntries(
    Object.entries(value)
      .slice(0, MOST_MEMBERS)
      .flatMap(([name, member]) => {
        // Unlike array items, members that lie too deep are left out together with their names.
        const bounded = boundedAt(member, depth + 1);
        return bounded === undefined ? [] : [[name.slice(0, LONGEST_NAME), bounded]];
      }),
  );
};

export const sanitizeUsageDetails = (details: unknown): UsageDetail =>
  boundedAt(details, 0) ?? null;
