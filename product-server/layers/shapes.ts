// What the Second Layer's fields have to be like.
import { integer, maxValue, minValue, number, pipe, regex, string } from 'valibot';

export const layerId = pipe(string(), regex(/^[0-9a-f]{64}$/));
/** Of everything else that has one. */
export const id = pipe(string(), regex(/^[0-9a-f]{32}$/));
export const whole = (least: number, most: number) => pipe(number(), integer(), minValue(least), maxValue(most));
/** How much of a list was given before. */
export const offset = whole(0, Number.MAX_SAFE_INTEGER);
