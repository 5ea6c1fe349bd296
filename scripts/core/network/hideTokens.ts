/** The text as reports and logs may hold it: without what somebody could act as the user with. */
export const hideTokens = (text: string): string => text.replace(/([?&][\w-]*token=)[^&#"\s\\]*/gi, '$1…');
