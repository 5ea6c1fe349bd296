import texts from 'virtual:setting-definitions';
import { readDefinitions } from './definitionTables';

export const definitionTables = readDefinitions(texts);
export const { settingDefinitions, dag, deps } = definitionTables;
