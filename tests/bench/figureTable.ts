import type { Reporter, TestCase, TestModule } from 'vitest/node';

const writeTime = (milliseconds: number) =>
  milliseconds < 1000
    ? `${Number(milliseconds.toPrecision(2))} ms`
    : `${Number((milliseconds / 1000).toPrecision(2))} s`;

function writeRows(test: TestCase): string[][] {
  const group = test.parent.type === 'suite' ? `${test.parent.name}: ` : '';
  const rows = (test.meta().figures ?? []).map(({ name, milliseconds, aim = Number.POSITIVE_INFINITY, note = '' }) => [
    group + name,
    writeTime(milliseconds),
    Number.isFinite(aim) ? `under ${writeTime(aim)}` : '',
    milliseconds > aim ? 'MISSED' : '',
    note,
  ]);
  return test.ok() ? rows : [...rows, [group + test.name, 'FAILED']];
}

/** Prints all figures of a run as one table at its end. */
export default class FigureTable implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]): void {
    const rows = modules.flatMap((module) => [...module.children.allTests()].flatMap(writeRows));
    const widths = [0, 1, 2, 3].map((column) => Math.max(...rows.map((row) => row[column]?.length ?? 0)));
    for (const row of rows)
      console.log(
        row
          .map((text, column) => text.padEnd(widths[column] ?? 0))
          .join('  ')
          .trimEnd(),
      );
    console.log(`\n${rows.length} figures, ${rows.filter((row) => row.includes('MISSED')).length} aims missed`);
  }
}
