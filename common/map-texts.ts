/**
 * A value with its texts changed, keys included. Parts without a changed text come back themselves, so
 * that callers see at once whether anything did.
 */
export const mapTexts = <Value>(value: Value, change: (text: string) => string): Value => {
  const walk = (part: unknown): unknown => {
    if (typeof part === 'string') return change(part);
    if (Array.isArray(part)) {
      const walked = part.map(walk);
      return walked.some((item, index) => item !== part[index]) ? walked : part;
    }
    if (typeof part !== 'object' || part === null) return part;
    const members = Object.entries(part);
    const walked = members.map(([key, member]) => [change(key), walk(member)] as const);
    const changed = walked.some(
      ([key, member], index) => key !== members[index]?.[0] || member !== members[index]?.[1],
    );
    if (!changed || new Set(walked.map(([key]) => key)).size < walked.length) return part;
    return Object.fromEntries(walked);
  };
  return walk(value) as Value;
};
