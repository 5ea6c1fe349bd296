/** A request that cannot be done, with the HTTP status that says why. */
export class ContentError extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}
