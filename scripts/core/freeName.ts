/** The name itself, or with the lowest number in brackets that makes it free. */
export function findFreeName(name: string, isTaken: (name: string) => boolean): string {
  let free = name;
  for (let number = 1; isTaken(free); number++) free = `${name} (${number})`;
  return free;
}
