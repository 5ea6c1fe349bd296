import type { StorageActivity } from '../contentStorage';

/** Runs the operation and ends its activity, unless the operation has kept that for later. */
export async function runActivity<Result>(
  activity: StorageActivity,
  operation: (activity: StorageActivity) => Promise<Result>,
): Promise<Result> {
  try {
    const result = await operation(activity);
    if (!activity.isLongTerm) activity.complete(result);
    return result;
  } catch (error) {
    if (!activity.isLongTerm) activity.registerFailure(error);
    throw error;
  }
}
