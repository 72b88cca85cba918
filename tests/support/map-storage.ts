import type { BrowserStorage } from '../../ui/projects/storage/project-storage.ts';

/** A page's own storage, of which a test sees what is kept. */
export const mapStorage = (kept: Map<string, string>): BrowserStorage => ({
  get length() {
    return kept.size;
  },
  key: (index) => [...kept.keys()][index] ?? null,
  getItem: (key) => kept.get(key) ?? null,
  setItem: (key, value) => void kept.set(key, value),
  removeItem: (key) => void kept.delete(key),
});
