/** Sets that grow together: everything ever joined, directly or through others, is one set. */
export interface JoinedSets<T> {
  join(members: Iterable<T>): void;
  /** The member that stands for the set. */
  rootOf(member: T): T;
}

export const createJoinedSets = <T>(): JoinedSets<T> => {
  const parents = new Map<T, T>();

  const rootOf = (member: T): T => {
    let root = member;
    for (let parent = parents.get(root); parent !== undefined; parent = parents.get(root))
      root = parent;
    let step = member;
    while (step !== root) {
      const next = parents.get(step) as T;
      parents.set(step, root);
      step = next;
    }
    return root;
  };

  return {
    rootOf,
    join: (members) => {
      const [first, ...others] = members;
      for (const other of others) {
        const root = rootOf(first as T);
        const joined = rootOf(other);
        if (joined !== root) parents.set(joined, root);
      }
    },
  };
};
