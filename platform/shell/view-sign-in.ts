// Whether one signs in on a page: whoever types there may look at the keyboard, and nothing of ours may come in between.

/** Milliseconds between two looks, and how many there are once a document has all its text: scripts draw many forms. */
const PAUSE = 100;
const LOOKS = 100;

/** Runs in a world of our own in each document, which brings `tell`. */
export const SIGN_IN = `{
  // Some ask for the name first, and for the password on their next page.
  const FIELDS = 'input:is([type=password], [autocomplete~=username])';
  const COMPONENTS = ':not(a, div, p, span, li, td, img, svg, svg *)';
  const fieldsIn = (tree) => [
    ...tree.querySelectorAll(FIELDS),
    ...[...tree.querySelectorAll(COMPONENTS)].flatMap(({ shadowRoot }) => shadowRoot ? fieldsIn(shadowRoot) : []),
  ];
  const inView = new Set();
  // A frame of another site can't tell by itself whether it is in view.
  const sight = new IntersectionObserver((all) => {
    for (const { target, isIntersecting } of all) inView[isIntersecting ? 'add' : 'delete'](target);
  }, { threshold: 0.5 });
  // Some pages hold one ready that nobody sees: transparent, or as small as a point.
  const isSeen = (field) => field.offsetHeight > 9 && field.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  let looks = ${LOOKS};
  const look = () => {
    const began = performance.now();
    for (const field of fieldsIn(document)) sight.observe(field);
    const isFound = [...inView].some(isSeen);
    if (isFound) tell('signsIn');
    // In a very large page, a look takes its time, and leaves the rest to the page.
    const pause = Math.max(${PAUSE}, 20 * (performance.now() - began));
    if (!isFound && (document.readyState === 'loading' || looks-- > 0)) setTimeout(look, pause);
    else sight.disconnect();
  };
  look();
}`;
