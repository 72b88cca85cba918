/** Thrown anywhere below a route: the caller gets this status and sentence. */
export class Refusal extends Error {
  readonly status: number;

  constructor(status: number, detail: string) {
    super(detail);
    this.status = status;
  }
}

export const refuse = (status: number, detail: string): never => {
  throw new Refusal(status, detail);
};
