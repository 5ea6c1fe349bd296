import { makeDefinitionTexts } from './definitions';

/** What unit tests get in place of the module that the build writes. */
export default makeDefinitionTexts();
