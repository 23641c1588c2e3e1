// Suggests the member's own friends below a field for a user name.
import { html, render } from 'lit-html';
import { floatAt } from '../../../page/kit/floating.ts';
import { holdsWords } from '../../../shared/search-words.ts';
import { askPeople } from '../faces/ask-people.ts';
import { learnNames, named, nameNow } from '../faces/avatars.ts';

const MOST_ASKED = 1000;
const MOST_SHOWN = 50;

/** Anyone who goes by another name than their account's is found by both. */
const isCalled = (username: string, typed: string) =>
  [username, nameNow({ username }, '')].some((name) => holdsWords(name, typed));

export function friendPicker(input: HTMLInputElement, host: HTMLElement): void {
  let friends: string[] = [];
  let loaded = false;
  /** With Escape, until somebody types on. */
  let isClosed = false;
  const list = document.createElement('div');
  list.className = 'menu friend-picker';
  list.role = 'listbox';
  list.popover = 'manual';
  input.setAttribute('aria-autocomplete', 'list');

  async function load(): Promise<void> {
    loaded = true;
    friends = [];
    try {
      for (let offset = 0, more = true; more && offset < MOST_ASKED; ) {
        const page = await askPeople('friendships', { offset });
        if (!input.isConnected) return;
        friends.push(...page.items.filter((each) => each.relationship === 'friends').map((each) => each.username));
        offset += page.items.length;
        more = page.more && page.items.length > 0;
        // Somebody may have a thousand: the first ones are there before the last ones have come.
        if (!isClosed) paint();
      }
      await learnNames(friends);
    } catch {
      // The next focus asks again; until then, those that came are suggested.
      loaded = false;
    }
  }
  const isHere = () => host.contains(document.activeElement) || list.contains(document.activeElement);
  const hide = (): void => list.remove();
  /** Whether the key was pressed in the field, and what stands there isn't a friend's whole name. */
  const isHalf = ({ target }: Event) =>
    target === input && !friends.some((name) => name.toLowerCase() === input.value.toLowerCase());

  function paint(): void {
    const typed = input.value.toLowerCase();
    const matches = friends.filter((name) => isCalled(name, typed)).slice(0, MOST_SHOWN);
    // Once the whole name is written, the list would only cover what one presses next.
    const isWritten = matches.length === 1 && matches[0]?.toLowerCase() === typed;
    if (!matches.length || isWritten || !isHere()) {
      hide();
      return;
    }
    const choose = (name: string) => {
      input.value = name;
      // The form looks whether something was typed.
      input.dispatchEvent(new Event('input', { bubbles: true }));
      input.focus();
      hide();
    };
    // A press on a name leaves the focus in the field.
    const stay = (event: Event) => event.preventDefault();
    render(
      matches.map(
        (name) =>
          html`<button type="button" role="option" aria-selected="false" dir="auto" @pointerdown=${stay}
            @mousedown=${stay} @click=${() => choose(name)} ${named({ username: name }, name)}></button>`,
      ),
      list,
    );
    // The list opens outside the form, because the button that one presses next lies below the field.
    if (!list.isConnected) floatAt(list, input, { outside: host });
  }

  async function begin(): Promise<void> {
    isClosed = false;
    if (!loaded) await load();
    if (!isClosed) paint();
  }
  input.addEventListener('focus', begin);
  // The field may have the focus already, because a dialogue begins with its first one.
  if (document.activeElement === input) void begin();
  input.addEventListener('input', () => {
    isClosed = false;
    paint();
  });
  for (const part of [host, list]) {
    part.addEventListener('focusout', () => setTimeout(() => isHere() || hide()));
    part.addEventListener('keydown', (event) => {
      if (!list.isConnected) return;
      const names = [...list.querySelectorAll('button')];
      const at = names.indexOf(document.activeElement as HTMLButtonElement);
      if (event.key === 'Escape') {
        if (at >= 0) input.focus();
        isClosed = true;
        hide();
      } else if (event.key === 'ArrowDown') names[(at + 1) % names.length]?.focus();
      // Half a friend's name may be the name of somebody else, who would get what the friend was meant to have.
      else if (event.key === 'Enter' && (at < 0 ? isHalf(event) : event.repeat)) names[Math.max(at, 0)]?.focus();
      else if (event.key === 'ArrowUp' && at >= 0) (names[at - 1] ?? input).focus();
      else return;
      // The key must neither close the dialogue nor move the cursor.
      event.preventDefault();
    });
  }
}
