/*
 * Offers the marketplace to the rest of the editor: signing in and out, searching, fetching single
 * models, importing and uploading. One session, shared with the sign-in, supplies the client and
 * the token for these calls. Searches fall back to the program's key, whereas a user's own lists,
 * the objects of a category and uploads first demand a valid token. Answers are mostly turned into
 * plain lists or records here, so that callers needn't check their shape.
 */
import { isRecord } from '../../../kernel/base/isRecord';
import { Services } from '../../core/services';
import { reasonOf } from '../../core/texts';
import { withoutEnding } from './fileNames';
import type { MarketplaceUploadRequest, MarketplaceUser, MyMiniFactoryApi, QueryParameters } from './marketplaceApi';
import {
  discardNoRemixObjects,
  getObjectDownloadUrl,
  type MarketplaceFileEntry,
  type MarketplaceList,
  type MarketplaceObject,
  readList,
  updateObjectsLicenseInfo,
} from './marketplaceRecords';
import { MarketplaceRequestError } from './marketplaceRequests';
import { MarketplaceSession } from './marketplaceSession';
import { importObjects, loadObject } from './objectImport';
import { MarketplaceSignIn } from './signIn';

/** The marketplace: its sign-in, its lists, and the way of its models into the scene and back. */
interface MyMiniFactoryService {
  /** Opens the upload dialog afterwards, or else the marketplace's panel. */
  authenticate(opensUpload?: boolean): Promise<void>;
  keepMyMiniFactoryPanelOpenAfterLogin(): false;
  disConnectMyMiniFactory(): Promise<void>;
  getUserDetails(): Promise<MarketplaceUser>;
  getCategoryData(parameters: QueryParameters): Promise<MarketplaceList>;
  getMyObjects(list: string, parameters: QueryParameters): Promise<unknown>;
  searchObjects(keyword: string, parameters: QueryParameters): Promise<MarketplaceList>;
  searchObjectByCategory(id: unknown, parameters: QueryParameters): Promise<MarketplaceList>;
  getCategoryObjectsByCategoryId(id: unknown): Promise<MarketplaceObject>;
  getObjectsByPopularity(): Promise<MarketplaceList>;
  getObjectByObjectId(id: unknown): Promise<MarketplaceObject>;
  updateObjectsLicenseInfo(objects: readonly MarketplaceObject[]): void;
  getObjectDownloadUrl(object: MarketplaceObject): MarketplaceFileEntry[];
  loadObject(object: unknown): Promise<void>;
  importObjects(entries: readonly MarketplaceFileEntry[]): Promise<void>;
  /** The contents go by their file's name without its ending. */
  uploadMyObjects(request: MarketplaceUploadRequest, contents: Readonly<Record<string, Blob>>): Promise<void>;
}

declare module '../../core/services' {
  interface ServiceMap {
    myMiniFactoryService: MyMiniFactoryService;
  }
}

/**
 * Anything but a record becomes an empty object, whose members can be read without a check; for
 * such an object getObjectDownloadUrl gives an empty list.
 */
const asObject = (answer: unknown): MarketplaceObject => (isRecord(answer) ? answer : {});

function createMarketplaceService(): MyMiniFactoryService {
  // Sign-in and requests must share this session, because the client and a renewal under way are
  // kept in it.
  const session = new MarketplaceSession();
  const signIn = new MarketplaceSignIn(session);

  /** Searches are open to everybody: what fails with the user's token is asked again with the program's key. */
  async function search(ask: (client: MyMiniFactoryApi, key?: string) => Promise<unknown>): Promise<MarketplaceList> {
    const client = await session.getClient();
    // The catch covers a missing sign-in as well as a refused request. A user who isn't signed in
    // therefore causes one request, with the key, and one whose request fails causes two. If the
    // second fails too, the caller gets its error.
    const answer = await session
      .ensureAccessToken()
      .then(() => ask(client))
      .catch(() => ask(client, client.apiKey));
    return readList(discardNoRemixObjects(answer));
  }

  async function getObjectByObjectId(id: unknown): Promise<MarketplaceObject> {
    const client = await session.getClient();
    try {
      return asObject(await client.getObjectByObjectIdAndAuthToken(id));
    } catch (error) {
      // Only a refused grant is worth another try: the stored session is removed first, and the
      // model is asked for once more. Other failures, and a failure of that second request, go to
      // the caller.
      if (!(error instanceof MarketplaceRequestError) || error.error !== 'invalid_grant') throw error;
      client.removeMyminiFactorySession();
      return asObject(await client.getObjectByObjectIdAndAuthToken(id));
    }
  }

  return {
    async authenticate(opensUpload = false) {
      // A failed sign-in is shown to the user and not passed on, so callers may leave this promise
      // without a handler.
      await signIn
        .start(opensUpload)
        .catch((error) => Services.notificationsManager.error(reasonOf(error), undefined, true));
    },
    keepMyMiniFactoryPanelOpenAfterLogin: () => false,
    disConnectMyMiniFactory: async () => (await session.getClient()).removeMyminiFactorySession(),
    getUserDetails: () => session.getUserDetails(),
    getCategoryData: async (parameters) => readList(await (await session.getClient()).getCategoryList(parameters)),
    async getMyObjects(list, parameters) {
      // Makes sure of the token and stores the user's details in the client before the list is
      // asked for. The client is then fetched afresh, as it may have been replaced during the
      // wait.
      await session.getUserDetails();
      return (await session.getClient()).getObjectList(list, parameters);
    },
    searchObjects: (keyword, parameters) => search((client, key) => client.searchObject(keyword, parameters, key)),
    searchObjectByCategory: (id, parameters) =>
      search((client, key) => client.searchObjectByCategory(id, parameters, key)),
    async getCategoryObjectsByCategoryId(id) {
      // Unlike the searches this has no fallback to the key: without a sign-in it rejects.
      await session.ensureAccessToken();
      return asObject(await (await session.getClient()).getCategoryObjectsByCategoryId(id));
    },
    getObjectsByPopularity: () => search((client, key) => client.getObjectsByPopularity(key)),
    getObjectByObjectId,
    updateObjectsLicenseInfo,
    getObjectDownloadUrl,
    // Passes on the lookup above, so a record completed during an import gets the same second try.
    loadObject: (object) => loadObject(session, asObject(object), getObjectByObjectId),
    importObjects: (entries) => importObjects(session, entries),
    // Works in two steps: the marketplace is told of the files and answers with an upload id for
    // each that it wants, and then the contents are sent under those ids.
    async uploadMyObjects(request, contents) {
      await session.ensureAccessToken();
      const client = await session.getClient();
      const answer = await client.createUploadObjectRequest(request);
      // Entries that aren't records are dropped, and an answer without usable entries counts as a
      // refusal of the whole upload.
      const files = isRecord(answer) && Array.isArray(answer.files) ? answer.files.filter(isRecord) : [];
      if (files.length === 0) throw new Error('The marketplace takes none of the files.');
      for (const { filename, upload_id } of files) {
        // The marketplace answers with full file names, while the contents are keyed without the
        // ending: "cube.stl" is looked up as "cube".
        const content = contents[withoutEnding(String(filename))];
        if (!content) throw new Error(`The marketplace asks for "${filename}", which is no file of this upload.`);
        // The files go one after another. An error ends the loop, and the files before it have
        // been sent by then.
        await client.uploadObjectBinaryString(String(upload_id), content);
      }
    },
  };
}

Services.addFactory('myMiniFactoryService', createMarketplaceService);
