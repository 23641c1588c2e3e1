// Lengths as the page's styles count them. The reader may have enlarged the page (page/display): rectangles, the pointer and
// `innerWidth` then stay in pixels of the window, while every length written into a style grows along. Whatever is placed
// by a rectangle, or dragged, asks here:
//   const { left, bottom } = boxOf(button);      card.style.left = `${left}px`

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}
export interface Size {
  readonly width: number;
  readonly height: number;
}

/**
 * How many pixels of the window one pixel of a style takes. Browsers that can't tell measure in styles' pixels anyway.
 */
export const pageZoom = (): number => document.documentElement.currentCSSZoom || 1;

/** Whoever measures many elements asks for the zoom once. */
export function boxOf(element: Element, zoom = pageZoom()): Box & Size {
  const { left, top, right, bottom, width, height } = element.getBoundingClientRect();
  return {
    left: left / zoom,
    top: top / zoom,
    right: right / zoom,
    bottom: bottom / zoom,
    width: width / zoom,
    height: height / zoom,
  };
}

export function pointerAt({ clientX, clientY }: MouseEvent): { readonly x: number; readonly y: number } {
  const zoom = pageZoom();
  return { x: clientX / zoom, y: clientY / zoom };
}

export function windowSize(): Size {
  const zoom = pageZoom();
  return { width: innerWidth / zoom, height: innerHeight / zoom };
}
