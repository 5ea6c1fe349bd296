import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';

export const STARVED_LIST = 'dist/starved-files.json';

const isOutOfTime = ({ name, message }) => name === 'TimeoutError' || /^(Test|Hook) timed out in \d+ms/.test(message);

const listErrors = (file) => [
  ...[file, ...file.children.allSuites()].flatMap((suite) => suite.errors()),
  ...[...file.children.allTests('failed')].flatMap((test) => test.result().errors),
];

/**
 * A test reporter that lists the failed files of a run, if every one of their failures is a wait that ran out. With a
 * wrong value or an error of the page among them it lists none: a second run would only let a race pass.
 */
export default class StarvedFiles {
  onTestRunEnd(files, unhandledErrors) {
    const failed = files.filter((file) => file.state() === 'failed');
    const starved = [...failed.flatMap(listErrors), ...unhandledErrors].every(isOutOfTime) ? failed : [];
    mkdirSync(path.dirname(STARVED_LIST), { recursive: true });
    writeFileSync(STARVED_LIST, JSON.stringify(starved.map(({ moduleId }) => path.relative('.', moduleId))));
  }
}
