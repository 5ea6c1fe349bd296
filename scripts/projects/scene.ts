/*
 * Holds one project's data in memory: its name, its objects, and settings partly taken over from
 * stored metadata. A record begins with the name and storage it is given and no objects, and a
 * storage token can be tied to it later.
 */
import type { ContentMetadata, DataItemToken, StorageId } from '../storage/storedContent';
import type { Scene } from './sceneTarget';

export const DEFAULT_PROJECT_NAME = 'Untitled-1';

export class SceneRecord implements Scene {
  name: string;
  objects: unknown[] = [];
  storage: StorageId;
  id?: Scene['id'];
  token?: DataItemToken;
  imageUrl?: string | null;
  isNewScene?: boolean;
  cameraSettings?: Record<string, unknown>;
  workspaceSettings?: Record<string, unknown>;
  gridSettings?: Scene['gridSettings'];
  materialSettings?: Scene['materialSettings'];
  alphaBrushes?: Scene['alphaBrushes'];
  timestamp: number;

  constructor(name: string, storage: StorageId, metadata?: ContentMetadata) {
    this.name = name;
    this.storage = storage;
    // A stored time may be a number or numeric text: '1500' becomes 1500. Only a missing or null
    // one is replaced by the present time.
    this.timestamp = Number(metadata?.['timestamp'] ?? Date.now());
    if (!metadata) return;
    this.id = metadata.id;
    this.imageUrl = metadata.imageUrl;
    this.isNewScene = metadata['isNewScene'] as boolean | undefined;
    this.cameraSettings = metadata.cameraSettings;
    this.workspaceSettings = metadata['workspaceSettings'] as Record<string, unknown> | undefined;
    this.materialSettings = metadata.materialSettings;
    this.alphaBrushes = metadata.alphaBrushes;
  }

  setDefaultName(): void {
    this.name = DEFAULT_PROJECT_NAME;
  }

  /** The project's identity in its storage. */
  identify(token: DataItemToken): this {
    // The id and storage follow the token, so the three agree after this call.
    this.token = token;
    this.id = token.id;
    this.storage = token.storage;
    return this;
  }
}
