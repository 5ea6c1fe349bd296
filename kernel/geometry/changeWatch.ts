import type { BufferGeometry } from 'three';
import { versionOf } from '../base/pickTree';

/** These follow every change of the shape, its colours and its pictures; a selection leaves them alone. */
const WATCHED = ['position', 'color', 'uv'];

/** Answers a question: has the geometry changed since? For copies that take several turns. */
export function watchChanges(geometry: BufferGeometry): () => boolean {
  const read = () =>
    WATCHED.flatMap((name) => {
      const attribute = geometry.attributes[name];
      return attribute ? [attribute, versionOf(attribute)] : [];
    });
  const before = read();
  return () => read().some((value, at) => value !== before[at]);
}
