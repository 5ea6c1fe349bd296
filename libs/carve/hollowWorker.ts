// @address libs/carve/hollow
import { findHollow } from '../../kernel/base/solids/hollow';
import type { Wall } from '../../kernel/base/solids/walls';
import { serveBooleans } from './serve';

void serveBooleans<Wall>({}, findHollow);
