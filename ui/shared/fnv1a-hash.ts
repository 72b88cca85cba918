/** Tells equal values by a short text: the FNV-1a hash of their JSON. */
export const fnv1aHash = (value: unknown): string => {
  const json = JSON.stringify(value) ?? '';
  let hash = 2166136261;
  for (let index = 0; index < json.length; index++)
    hash = Math.imul(hash ^ json.charCodeAt(index), 16777619);
  return (hash >>> 0).toString(16);
};
