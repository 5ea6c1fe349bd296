import { readRecord } from './storedContent';
import type { Tutorial } from './tutorial';
import { TutorialV1 } from './tutorialV1';
import { TutorialV2 } from './tutorialV2';

/** The document of a saved text; null for a version that is not known. Throws when the text is no tutorial. */
export function readTutorial(text: string): Tutorial | null {
  const content = readRecord(JSON.parse(text), 'its content');
  const version = Math.max(1, Number(content.version || 0));
  if (version !== 1 && version !== 2) return null;
  const tutorial = version === 1 ? new TutorialV1() : new TutorialV2();
  tutorial.setFromUnpackedString(content);
  return tutorial;
}
