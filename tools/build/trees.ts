export type Tree = { [name: string]: Tree | unknown };

export const isTree = (value: unknown): value is Tree =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Puts one area's tree into the common one; two areas that set the same name are a mistake. */
export function mergeInto(target: Tree, source: Tree, origin: string, parents = ''): void {
  for (const [name, value] of Object.entries(source)) {
    const existing = target[name];
    if (existing === undefined) target[name] = isTree(value) ? structuredClone(value) : value;
    else if (isTree(existing) && isTree(value)) mergeInto(existing, value, origin, `${parents}${name}/`);
    else throw new Error(`${origin} sets "${parents}${name}", which another one sets already.`);
  }
}
