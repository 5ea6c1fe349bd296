import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { isRecord } from '../platform/services/outsideValues';
import type { Logger } from './logs/logger';
import type { ShellHost } from './shellHost';

export interface Configuration {
  /** "local" keeps the user's projects on this computer, "cloud" at the configured address. */
  mode: string;
  localDev: boolean;
  devTools: boolean;
  websiteUrl: string;
  apiUrl: string;
  authUrl: string;
  /** Where the render's environment maps come from, and who fetches their catalogue; the web site, if not named. */
  hdriSiteUrl?: string;
  fetchProxyUrl?: string;
}

export interface LoadedConfiguration {
  configuration: Configuration;
  hasConfigOverride: boolean;
}

const WEBSITE = 'http://localhost:57900';

export const BUILD_CONFIGURATION: Readonly<Configuration> = {
  mode: 'local',
  localDev: false,
  devTools: false,
  websiteUrl: WEBSITE,
  apiUrl: `${WEBSITE}/api/editor`,
  authUrl: `${WEBSITE}/auth`,
};

/** Variables may name each other without end: then the path stops growing at this length, or after so many passes. */
const LONGEST_PATH = 32_767;
const MOST_PASSES = 32;

function expandOnce(text: string, environment: ShellHost['environment']): string {
  let expanded = text;
  for (const [name, value] of Object.entries(environment)) {
    for (const form of [`%${name}%`, `\${${name}}`, `$${name}`]) {
      if (expanded.length <= LONGEST_PATH) expanded = expanded.replaceAll(form, () => value ?? '');
    }
  }
  return expanded;
}

function expandEnvironment(text: string, environment: ShellHost['environment']): string {
  let current = text;
  for (let pass = 0; pass < MOST_PASSES; pass++) {
    const next = expandOnce(current, environment);
    if (next === current) break;
    current = next;
  }
  return current;
}

type ConfigurationHost = Pick<ShellHost, 'environment' | 'homeFolder' | 'userDataFolder'>;

function findOverrideFile({ environment, homeFolder, userDataFolder }: ConfigurationHost): string {
  const named = environment['CORVANE_CONFIG_OVERRIDES'];
  if (!named) return path.join(userDataFolder, 'config-override.json');
  const fromHome = named.startsWith('~/') ? path.join(homeFolder, named.slice(2)) : named;
  return expandEnvironment(fromHome, environment);
}

function readObject(file: string): object {
  const content: unknown = JSON.parse(readFileSync(file, 'utf8'));
  if (isRecord(content)) return content;
  throw new Error(`${file} must hold a JSON object.`);
}

/** The build's configuration with the keys of the override file laid over it. */
export function loadConfiguration(host: ConfigurationHost, log: Logger): LoadedConfiguration {
  const file = findOverrideFile(host);
  if (!existsSync(file)) return { configuration: { ...BUILD_CONFIGURATION }, hasConfigOverride: false };
  log.info(`Loading config override from ${file}`);
  try {
    return { configuration: { ...BUILD_CONFIGURATION, ...readObject(file) }, hasConfigOverride: true };
  } catch (error) {
    log.error(`Failed to load config override from ${file}:`, error);
    return { configuration: { ...BUILD_CONFIGURATION }, hasConfigOverride: false };
  }
}
