/** A dialog's ref: open as long as it is drawn; the focus then returns to where it was. */
export const showModal = (dialog: HTMLDialogElement | null): (() => void) => {
  dialog?.showModal();
  return () => dialog?.close();
};
