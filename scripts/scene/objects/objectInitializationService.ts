import { Services } from '../../core/services';

/** Gives new objects their names and colours. */
export interface ObjectInitializationService {
  /** "mesh_3"; for the type "copy" the name given with a number, "cube (2)". */
  generateObjectNameByType(type: string, name?: string): string;
  getObjectNameByType(object: { type: string; name?: string }): string;
  /** For an object that never came or was undone: the next one gets its name, unless others were named since. */
  giveNameBack(name: string): void;
  /** For an object that is there again. */
  keepName(name: string): void;
  /** For an object that came with its name: new ones get higher numbers. */
  countOnFrom(name: string): void;
  /** Six hexadecimal digits. */
  getRandomObjectColor(): string;
  resetCounters(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    objectInitializationService: ObjectInitializationService;
  }
}

const USUAL_TYPES = ['obj', 'mesh', 'profile', 'group', 'imported', 'saveScene', 'saveObject', 'drawings'];
/** "mesh_3" counts meshes, "cube (2)" copies of the cube. */
const NUMBERED = /^(?:(.*)_(\d+)|(.*) \((\d+)\))$/;
/** Too glaring for an object. */
const PURE_YELLOW = 'ffff00';

function parseName(name: string): [key: string, number: number] {
  const [, type, typeNumber, base, copyNumber] = NUMBERED.exec(name) ?? [];
  return [type ?? base ?? '', Number(typeNumber ?? copyNumber)];
}

Services.addFactory('objectInitializationService', [
  'colorsFactory',
  (colors): ObjectInitializationService => {
    const counters = new Map<string, number>();
    const resetCounters = () => {
      counters.clear();
      for (const type of USUAL_TYPES) counters.set(type, 1);
    };
    const count = (key: string) => {
      const number = counters.get(key) ?? 1;
      counters.set(key, number + 1);
      return number;
    };
    const generateObjectNameByType = (type: string, name = '') => {
      if (type !== 'copy') return `${type}_${count(type)}`;
      const [base] = name.split(' (', 1);
      return `${base} (${count(base)})`;
    };
    resetCounters();
    return {
      resetCounters,
      generateObjectNameByType,
      getObjectNameByType: ({ type, name }) => generateObjectNameByType(type, name),
      giveNameBack(name) {
        const [key, number] = parseName(name);
        if (counters.get(key) === number + 1) counters.set(key, number);
      },
      keepName(name) {
        const [key, number] = parseName(name);
        if (counters.get(key) === number) counters.set(key, number + 1);
      },
      countOnFrom(name) {
        const [key, number] = parseName(name);
        if (number >= (counters.get(key) ?? 1)) counters.set(key, number + 1);
      },
      getRandomObjectColor() {
        let color: string;
        do color = colors.getNextFeaturedColor({ saturation: 0.7, value: 0.7 }).replace('#', '');
        while (color.toLowerCase() === PURE_YELLOW);
        return color;
      },
    };
  },
]);
