/** Written by the build, from the published definitions. */
declare module 'virtual:setting-definitions' {
  const texts: import('./definitionTables').DefinitionTexts;
  export default texts;
}
