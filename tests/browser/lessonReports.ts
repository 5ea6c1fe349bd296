import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { TestProject } from 'vitest/node';
import { predefinedTutorialChangeTypes } from '../../kernel/tutorial/steps';

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder in which each saved lesson leaves what it teaches. */
    lessonReports: string;
  }
}

export interface LessonReport {
  /** The tools of the editor that can be recorded, with their types: "toolkit/extrusion". */
  recordableTools: string[];
  /** Tools and features that the lesson starts. */
  tools: string[];
  stepTypes: string[];
}

/** Used without a panel of their own. */
const FEATURES = ['group', 'ungroup', 'copyOffset'];

const UNTAUGHT = new Map([
  ['selection/objects', 'it is what remains when no tool is open'],
  ['basicDrawing/updateDrawing', 'its steps have kinds of their own'],
  ['segmentSelect', 'only older files have it'],
]);

/** The twelve shapes are one tool with other numbers. */
const familyOf = (tool: string) => (tool.startsWith('primitives/') ? 'primitives' : tool);

async function readReports(folder: string): Promise<LessonReport[]> {
  const files = await readdir(folder);
  return Promise.all(files.map(async (file) => JSON.parse(await readFile(path.join(folder, file), 'utf8'))));
}

function listUntaught(reports: readonly LessonReport[]): string[] {
  const taught = new Set(reports.flatMap(({ tools, stepTypes }) => [...tools.map(familyOf), ...stepTypes]));
  const wanted = new Set([
    ...reports.flatMap(({ recordableTools }) => recordableTools.map(familyOf)),
    ...FEATURES,
    ...Object.keys(predefinedTutorialChangeTypes),
  ]);
  return [...wanted].filter((name) => !taught.has(name) && !UNTAUGHT.has(name));
}

/** After a run of all page tests, a tool or a kind of step that no lesson teaches is a failure. */
export default async function collectLessons(project: TestProject): Promise<() => Promise<void>> {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-lessons-'));
  project.provide('lessonReports', folder);
  return async () => {
    const reports = await readReports(folder);
    await rm(folder, { recursive: true });
    const modules = project.vitest.state.getTestModules();
    const { testFiles } = await project.globTestFiles();
    const isWhole = modules.length === testFiles.length && !project.config.testNamePattern;
    if (!isWhole || modules.some((module) => !module.ok())) return;
    const untaught = listUntaught(reports);
    if (untaught.length === 0) return;
    console.error(`No lesson teaches: ${untaught.join(', ')}. Add each to the lesson of its area.`);
    process.exitCode = 1;
  };
}
