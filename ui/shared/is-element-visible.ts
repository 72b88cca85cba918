/** Whether a screen is on view: a hidden one has no boxes, and must not act on keys. */
export const isElementVisible = (element: Element | null | undefined): boolean =>
  Boolean(element?.isConnected && element.getClientRects().length > 0);
