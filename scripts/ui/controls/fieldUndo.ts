import { keepUndoToItsField } from '../../../kernel/base/fieldUndo';

keepUndoToItsField(document);
