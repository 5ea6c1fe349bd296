// @address libs/carve/csg
import { answerThroughMessages } from './protobufProtocol';
import { serveBooleans } from './serve';

void serveBooleans({}, answerThroughMessages);
