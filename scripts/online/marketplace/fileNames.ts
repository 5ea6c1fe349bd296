/** The ending in lower case, without its dot. */
export const formatOf = (name: string): string => name.slice(name.lastIndexOf('.') + 1).toLowerCase();

export const withoutEnding = (name: string): string => name.replace(/\.[^.]*$/, '');
