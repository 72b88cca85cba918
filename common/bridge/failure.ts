/** How a call answers that did not succeed, where its caller goes on all the same. */
export interface Failure {
  ok: false;
  error: string;
}
