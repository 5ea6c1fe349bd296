import type { ComponentLog, LocalLog, LocalLogEntry } from './bugReports';

/** The page may live for days: the oldest entries then give way. */
const MAX_ENTRIES = 10_000;

function findCaller(): string {
  const lines = (new Error('log').stack ?? '').split('\n').slice(1);
  return lines.filter((line) => !/inPageLog|\/startup/.test(line)).join('\r\n');
}

const timerOf = ({ component = 'GLOBAL', actionName }: { component?: string; actionName: string }) =>
  `[${component}]: ${actionName}`;

export function createLocalLog(): LocalLog {
  const entries: LocalLogEntry[] = [];

  const log: LocalLog = {
    write(entry) {
      entries.push({
        component: entry.component ?? 'global',
        severity: entry.severity ?? 'info',
        message: entry.message ?? '<<No message>>',
        args: entry.args ?? [],
        time: entry.time ?? new Date(),
        codeLocation: findCaller(),
      });
      if (entries.length > MAX_ENTRIES) entries.shift();
      return log;
    },
    info: (entry) => log.write({ ...entry, severity: 'INFO' }),
    warning: (entry) => log.write({ ...entry, severity: 'WARN' }),
    error: (entry) => log.write({ ...entry, severity: 'ERR!' }),
    getMessages(count) {
      const size = count === true ? 10 : Number(count);
      return size > 0 ? entries.slice(-size) : [...entries];
    },
    begin(action) {
      log.write({ component: action.component ?? 'GLOBAL', severity: 'BEGN', message: action.actionName });
      console.time(timerOf(action));
      return () => log.end(action);
    },
    end(action) {
      log.write({ component: action.component ?? 'GLOBAL', severity: 'DONE', message: action.actionName });
      console.timeEnd(timerOf(action));
    },
    forceDebugger: () => {},
    forComponent(component) {
      const writeAs =
        (severity: string): ComponentLog['info'] =>
        (message, ...args) =>
          log.write({ component, severity, message, args });
      return {
        write: (entry) => log.write({ ...entry, component }),
        info: writeAs('INFO'),
        warning: writeAs('WARN'),
        warn: writeAs('WARN'),
        error: writeAs('ERR!'),
        begin: (actionName) => log.begin({ component, actionName }),
        end: (actionName) => log.end({ component, actionName }),
      };
    },
  };
  return log;
}
