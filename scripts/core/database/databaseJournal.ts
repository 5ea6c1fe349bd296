/** Where the browser database tells what it does. */
export interface DatabaseJournal {
  trace(...values: unknown[]): void;
  fail(error: unknown): void;
}

/** The editor's database works silently; its failures go to the maker. */
export const silentJournal: DatabaseJournal = {
  trace: () => {},
  fail: (error) => globalThis.reportAppError(error),
};

/** For pages without the editor's log and reports. */
export const consoleJournal: DatabaseJournal = {
  trace: (...values) => console.log(...values),
  fail: (error) => console.error(error),
};
