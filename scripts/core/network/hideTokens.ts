/** In addresses, in headers and in JSON, which may be written inside of JSON again. */
const TOKENS = /([?&][\w-]*token=|Bearer |(?:token|session(?:id)?)\\*":\\*")[^&#"\s\\]*/gi;

/** The text as reports and logs may hold it: without what somebody could act as the user with. */
export const hideTokens = (text: string): string => text.replace(TOKENS, '$1…');
