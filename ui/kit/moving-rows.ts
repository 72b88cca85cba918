/**
 * For a list whose order changes while it is used: React takes a row out and puts it in elsewhere, which
 * would close a menu that is open in it.
 */
export const moveRowsInUse = (list: HTMLElement | null): void => {
  if (!list) return;
  const { insertBefore } = list;
  // Older browsers only know the way that closes menus.
  const canMove = 'moveBefore' in list;
  list.insertBefore = (row, next) => {
    if (!canMove || row.parentNode !== list)
      return insertBefore.call(list, row, next) as typeof row;
    list.moveBefore(row, next);
    return row;
  };
  list.appendChild = (row) => list.insertBefore(row, null);
};
