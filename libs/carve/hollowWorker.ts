// @address libs/carve/hollow
import { findHollow } from '../../kernel/base/solids/hollow';
import type { JudgedWall } from '../../kernel/base/solids/layerFit';
import { serveBooleans } from './serve';

void serveBooleans<JudgedWall>({}, findHollow);
