import type { Off } from './shell.ts';

/** Listeners by event. A listener gets the way to stop. */
export class Events<Name extends string, Value = void> {
  readonly #listeners = new Map<Name, Set<(value: Value) => void>>();

  on(name: Name, listener: (value: Value) => void): Off {
    const entry = (value: Value) => listener(value);
    const known = this.#listeners.get(name) ?? new Set();
    this.#listeners.set(name, known.add(entry));
    return () => void known.delete(entry);
  }

  emit(name: Name, value: Value): void {
    for (const listener of [...(this.#listeners.get(name) ?? [])]) listener(value);
  }
}
