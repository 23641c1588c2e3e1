// What the Second Layer's fields have to be like.
import { integer, minValue, number, pipe, regex, string } from 'valibot';

export const layerId = pipe(string(), regex(/^[0-9a-f]{64}$/));
/** Of everything else that has one. */
export const id = pipe(string(), regex(/^[0-9a-f]{32}$/));
/** How much of a list was given before. */
export const offset = pipe(number(), integer(), minValue(0));
