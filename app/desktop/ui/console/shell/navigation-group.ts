// A group of the navigation that folds. Only one is open in each navigation.

export interface NavigationGroup {
  /** Opens or closes the group. A closed one hands its focus on: to its own button, or to another element. */
  setOpen(open: boolean, focusTarget?: HTMLElement): void;
}

interface Open {
  readonly group: Element;
  readonly disclosure: NavigationGroup;
}

const open = new WeakMap<Element, Open>();

export function navigationGroup(group: HTMLElement, toggle: HTMLElement, body: HTMLElement): NavigationGroup {
  const navigation = () => group.parentElement ?? group;
  const disclosure: NavigationGroup = {
    setOpen(wanted, focusTarget = toggle) {
      const before = open.get(navigation());
      if (wanted && before && before.group !== group) before.disclosure.setOpen(false, toggle);
      if (wanted) open.set(navigation(), { group, disclosure });
      else if (before?.group === group) open.delete(navigation());
      if (!wanted && body.contains(document.activeElement)) focusTarget.focus({ preventScroll: true });
      show(wanted);
    },
  };
  function show(wanted: boolean): void {
    body.hidden = !wanted;
    toggle.ariaExpanded = String(wanted);
    group.dataset.collapsed = String(!wanted);
  }
  if (body.id) toggle.setAttribute('aria-controls', body.id);
  toggle.addEventListener('click', () => disclosure.setOpen(body.hidden !== false));
  show(false);
  return disclosure;
}
