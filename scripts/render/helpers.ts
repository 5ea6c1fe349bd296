/*
 * Offers the task and storage classes as one service, `backendRenderer_helpers`, and adds its type
 * to `ServiceMap` so that lookups are typed.
 */
import { Services } from '../core/services';
import { ProfilesStorage } from './profilesStorage';
import { Storage } from './settingsStorage';
import { AsyncTask, AsyncTasksRunner, Executor, Timer } from './tasks';

const helpers = { Executor, AsyncTask, Timer, AsyncTasksRunner, Storage, ProfilesStorage };

declare module '../core/services' {
  interface ServiceMap {
    backendRenderer_helpers: typeof helpers;
  }
}

Services.addFactory('backendRenderer_helpers', () => helpers);
