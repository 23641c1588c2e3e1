// The drop-down lists of a website. The browser opens them as windows of the system, which nobody would see: so they open
// within the page. One of that kind is as wide as what is chosen, and sites with an own `display` lose its arrow. So each
// gets that look only while it is open, and keeps its size.

/** Runs in a world of our own in each document, which brings `tell`. */
export const LISTS = `{
  /** Nothing else tells that a page has opened a list by itself. */
  const WATCH = '@keyframes view-list {} select:open { animation: view-list }';
  const KEPT = ['padding', 'border', 'border-radius', 'color', 'font'];
  const EDGES = ['padding-left', 'padding-right', 'border-left-width', 'border-right-width'];
  // It stays with a document that is written anew.
  const sheet = globalThis.listSheet ??= new CSSStyleSheet();
  sheet.replaceSync(WATCH);
  const dress = ({ adoptedStyleSheets }) => adoptedStyleSheets.includes(sheet) || adoptedStyleSheets.push(sheet);
  dress(document);
  /** The list for which there is a look. */
  let last;
  const rest = () => {
    last = undefined;
    sheet.replaceSync(WATCH);
  };

  /** One that fills the cell of a table still asks for the room of its longest text, or all columns would move. */
  const widthOf = (list, now) => {
    const width = list.computedStyleMap().get('width').toString();
    if (!width.includes('%')) return 'width: ' + now.width + ' !important;';
    sheet.replaceSync(WATCH + 'select:is(:active, :focus) { width: max-content !important }');
    const text = 'calc(' + [now.width, ...EDGES.map((edge) => now.getPropertyValue(edge))].join(' - ') + ')';
    return 'width: ' + width + ' !important; contain: inline-size; contain-intrinsic-inline-size: ' + text + ';';
  };
  /** Gives what lets the lists that match wear the look for this one. Whatever its site has said of it still holds. */
  const lookFor = (list) => {
    last = list;
    const root = list.getRootNode();
    // A component has styles of its own, and what happens within it stays there.
    dress(root);
    hear(root, KEPT_BACK, keep);
    sheet.replaceSync(WATCH);
    const now = getComputedStyle(list);
    const look = 'appearance: base-select !important; align-items: center; white-space: nowrap; min-width: 0; min-height: 0;' +
      'display: ' + (now.display.startsWith('inline') ? 'inline-flex' : 'flex') + ' !important; height: ' + now.height + ' !important;' +
      KEPT.map((name) => name + ': ' + now.getPropertyValue(name) + ';').join('') +
      // The browser leaves a little room around the text, unless the site draws the whole field, with an arrow of its own.
      (now.appearance === 'none' ? 'background-color: ' + now.backgroundColor : 'background-color: Field; text-indent: 3px') + ';' +
      widthOf(list, now);
    const more = '::picker(select) { appearance: base-select !important }' +
      (now.appearance === 'none' ? 'select::picker-icon { display: none }' : '');
    return (when) => sheet.replaceSync(WATCH + '@layer { select' + when + '{' + look + '}' + more + '}');
  };
  /** What the page insists on in a layer or an attribute is stronger than any sheet. */
  const insist = (list) => {
    const before = [list.style.getPropertyValue('appearance'), list.style.getPropertyPriority('appearance')];
    list.style.setProperty('appearance', 'base-select', 'important');
    const end = () => list.matches(':open') ? setTimeout(end, 50) : list.style.setProperty('appearance', ...before);
    setTimeout(end);
  };

  const isDropDown = (list) => list?.type === 'select-one' && list.size < 2;
  /** The keys that open a list. Elsewhere than on a Mac, arrows alone choose in the closed one. */
  const opens = ({ type, key, altKey }) => type === 'mousedown' || [' ', 'Enter', 'F4'].includes(key) ||
    (/^Arrow(?:Up|Down)$/.test(key) && (altKey || navigator.platform.startsWith('Mac')));
  const open = (event) => {
    const path = event.composedPath();
    const [list] = path;
    // All that can be seen of a closed component from outside.
    if (list === last?.getRootNode().host) return;
    // The look of the last one is for no other list, which its page may open by itself.
    if (path.every(({ localName }) => localName !== 'select')) return last && rest();
    if (!isDropDown(list) || list.matches(':open') || !opens(event)) return;
    // Some sites have given it a look of that kind themselves.
    if (getComputedStyle(list).appearance === 'base-select') return;
    const look = lookFor(list);
    // It has to be there already as the list opens.
    look(':is(:active, :focus, :open)');
    if (getComputedStyle(list).appearance !== 'base-select') insist(list);
    setTimeout(look, 0, ':open');
  };
  // The browser goes on to what can be chosen at once. But many pages fill a list as the cursor comes into it.
  addEventListener('mousedown', (event) => {
    if (event.composedPath()[0] === last && !event.defaultPrevented) last.focus({ preventScroll: true });
  });
  addEventListener('animationstart', (event) => {
    if (event.animationName !== 'view-list') return;
    event.stopImmediatePropagation();
    [last] = event.composedPath();
    if (getComputedStyle(last).appearance !== 'base-select') tell('opened');
  }, true);
  /** Opens the list within the page that the page has opened as a window. It needs the right of somebody who clicks. */
  globalThis.openAgain = () => {
    const look = lookFor(last);
    look('');
    last.showPicker();
    look(':open');
  };

  /**
   * In a browser, the page hears no key and no press that is for an open list: Escape would close the dialog around it,
   * too. Nor does the cursor leave the list for what can be chosen: an editor in a table would end with that.
   */
  const KEPT_BACK = ['keydown', 'keypress', 'keyup', 'pointerdown', 'mousedown', 'touchstart', 'focus', 'focusin', 'blur', 'focusout'];
  let isBack = false;
  const keep = (event) => {
    const [target] = event.composedPath();
    const list = target.closest?.('select');
    const isWithin = list?.contains(event.relatedTarget);
    if (!isDropDown(list) || (target === list && !isWithin)) return;
    event.stopImmediatePropagation();
    if (isWithin || isBack || !(event instanceof FocusEvent)) return;
    const pass = () => list.dispatchEvent(new FocusEvent(event.type, event));
    if (event.relatedTarget || /^focus(?:in)?$/.test(event.type)) return pass();
    // Where the page has filled an open list anew, the cursor is nowhere.
    setTimeout(() => {
      if (!list.matches(':open') || !document.hasFocus() || document.activeElement !== document.body) return pass();
      isBack = true;
      (list.selectedOptions[0] ?? list.options[0])?.focus();
      isBack = false;
    });
  };

  const hear = (where, types, listener) => types.forEach((type) => where.addEventListener(type, listener, true));
  hear(globalThis, ['mousedown', 'keydown'], open);
  hear(globalThis, KEPT_BACK, keep);
  /** The pointer has come into a closed component: nobody hears from outside what is pressed in there. */
  globalThis.enter = (root) => root.host && hear(root, ['mousedown', 'keydown'], open);
}`;
