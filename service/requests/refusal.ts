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

/** What may be told of any failure: our own sentences, and `otherwise` in place of a program's. */
export const refusalFor = (error: unknown, otherwise: string): Refusal => {
  if (error instanceof Refusal) return error;
  return (error as NodeJS.ErrnoException).code === 'ENOSPC'
    ? new Refusal(507, 'The disk of the Tovix service is full.')
    : new Refusal(500, otherwise);
};
