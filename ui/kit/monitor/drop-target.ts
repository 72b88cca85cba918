/** Whether a monitor that is carried about would dock where the pointer is. */

interface Pointer {
  clientX: number;
  clientY: number;
  /** In the window in which it is carried. */
  currentTarget: Element;
}

/** `edge`: how much of the window's right side takes it where no place for it is drawn. */
export const isOverMonitorDropTarget = (
  { clientX, clientY, currentTarget }: Pointer,
  edge: number,
): boolean => {
  const page = currentTarget.ownerDocument;
  if (page.documentElement.getAttribute('data-workspace-trial') !== 'on')
    return clientX >= (page.defaultView?.innerWidth ?? 0) - edge;
  const scope = currentTarget.closest('.hm-movie-controls') ?? page;
  const target = [...scope.querySelectorAll('.vel-dockhint.is-monitor-target')].find(
    (hint) => hint.getClientRects().length > 0,
  );
  if (!target) return false;
  const { left, right, top, bottom } = target.getBoundingClientRect();
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
};
