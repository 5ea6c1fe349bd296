import { keepUndoToItsField } from '../../../shared/fieldUndo';

keepUndoToItsField(document);
