let lastId = 0;

/** 1, 2, 3 ... for the life of the page. */
export const nextLocalId = (): number => ++lastId;
