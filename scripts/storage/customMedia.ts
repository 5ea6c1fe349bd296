import { ImageMaps } from '../../kernel/materials/imageMaps';
import type { EnvironmentMapImages } from './storedContent';

/** Environment maps and brushes of the user's own come into the catalogues with the material and sculpting tools. */
export interface CustomMedia {
  addCustomEnvironmentMap?(id: string, index: number, ...sides: string[]): Promise<unknown>;
  addCustomAlphaBrush?(id: string, url: string, name: string): Promise<unknown>;
  getCustomAlphaBrushes?(): Record<string, { name: string }>;
  customAlphaBrushes?: Record<string, { name: string }>;
  customAlphaBrushesLoaded?: boolean;
  environmentMap: Record<string, number>;
  environmentData: readonly Partial<EnvironmentMapImages<string>>[];
}

/** The user's own pictures beside the textures, as far as the catalogues know them. */
export const customMedia = ImageMaps as unknown as CustomMedia;
