import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { type MarketplaceList, type MarketplaceObject, updateObjectsLicenseInfo } from './marketplaceRecords';

interface PagingDetails {
  [name: string]: number;
  per_page: number;
  page: number;
}

/** A list of models that grows page by page. */
export interface ResultPages {
  objects: MarketplaceObject[];
  pagingDetails: PagingDetails;
}

export const firstPage = (): PagingDetails => ({ per_page: 10, page: 1 });

/** Blocks the editor while it asks the marketplace, so that one list loads at a time. */
export async function askBlocked<Answer>(
  message: string,
  ask: () => Promise<Answer>,
  failureText?: string,
): Promise<Answer | undefined> {
  const { blockingService } = Services;
  void blockingService.block(message);
  try {
    const answer = await ask();
    blockingService.unblock();
    return answer;
  } catch (error) {
    if (failureText) globalThis.reportAppWarning('The marketplace did not answer.', error);
    blockingService.unblock(failureText && text(failureText), 'error');
    return undefined;
  }
}

/** Adds the page that the list's paging names; answers whether there are more. */
export async function appendPage(
  list: ResultPages,
  message: string,
  ask: (paging: PagingDetails) => Promise<MarketplaceList>,
): Promise<boolean | undefined> {
  const answer = await askBlocked(message, () => ask({ ...list.pagingDetails }), 'marketplace/failed');
  if (!answer) return undefined;
  updateObjectsLicenseInfo(answer.items);
  list.objects = [...list.objects, ...answer.items];
  const hasMore = answer.items.length > 0 && answer.total_count > list.objects.length;
  if (!hasMore && list.objects.every(({ hide }) => hide)) {
    Services.notificationsManager.info(text('marketplace/nothingFound'));
  }
  return hasMore;
}

/** The page after those that the list has; one that fails is asked for again the next time. */
export async function appendNextPage(...request: Parameters<typeof appendPage>): Promise<boolean> {
  const [{ pagingDetails }] = request;
  pagingDetails.page++;
  const hasMore = await appendPage(...request);
  if (hasMore === undefined) pagingDetails.page--;
  return hasMore ?? true;
}
