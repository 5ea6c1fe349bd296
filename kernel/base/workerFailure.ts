/** Why a worker failed, for the user. An event without a message says that its script did not arrive. */
export const workerFailure = ({ message }: ErrorEvent): string =>
  message || 'A part of the program could not be loaded. Check that Corvane is still running, then try again.';
