// @address libs/carve/app
import { answerThroughFiles } from './fileProtocol';
import { serveBooleans } from './serve';

void serveBooleans({ type: 'ready' }, answerThroughFiles);
