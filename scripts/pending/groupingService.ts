import { Services } from '../core/services';

/** Joins objects into one and takes them apart. */
interface PendingGrouping {
  isAbleToGroup(): boolean;
  isAbleToUngroup(): boolean;
}

declare module '../core/services' {
  interface ServiceMap {
    groupingService: PendingGrouping;
  }
}

Services.addFactory('groupingService', () => ({
  isAbleToGroup: () => false,
  isAbleToUngroup: () => false,
}));
