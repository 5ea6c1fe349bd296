/** What a script text runs in: it reads its variables as members of its own object. */
class ScriptContext {
  readonly Math = Math;

  alert(message: unknown): void {
    globalThis.skipAppLog('called alert for message ', message);
  }

  open(url: unknown): void {
    globalThis.skipAppLog('called open for url ', url);
  }

  integrateCode(name: string, script: string): () => unknown {
    const compiled = new Function('window', 'Window', 'open', 'alert', 'Math', script);
    const run = () => compiled.call(this, ScriptContext, this, this.open, this.alert, Math) as unknown;
    Reflect.set(this, name, run);
    return run;
  }

  addVariablesFromMap(variables: Readonly<Record<string, unknown>>): void {
    for (const [name, value] of Object.entries(variables)) {
      if (name in ScriptContext.prototype || name === 'Math') {
        throw new Error(`Security restriction: can not override sundboxed function ${name}`);
      }
      if (typeof value === 'function') {
        throw new Error('Can not integrate untrusted function to safe context as variable');
      }
      Reflect.set(this, name, value);
    }
  }
}

const compiledScripts = new Map<string, { context: ScriptContext; run: () => unknown }>();

/** The script has the page's own rights: only texts that this program itself holds may come here. */
export function callSafeScript(script: string, variables: Readonly<Record<string, unknown>> = {}): unknown {
  let compiled = compiledScripts.get(script);
  if (!compiled) {
    const context = new ScriptContext();
    compiled = { context, run: context.integrateCode(`anonymousScript${compiledScripts.size}`, script) };
    compiledScripts.set(script, compiled);
  }
  compiled.context.addVariablesFromMap(variables);
  return compiled.run();
}
