// What the fields of many actions have to be like.
import { integer, maxLength, maxValue, minValue, number, pipe, regex, string } from 'valibot';
import type { Text } from '../app/shared/texts/sources.ts';

export const layerId = pipe(string(), regex(/^[0-9a-f]{64}$/));
/** Of everything else that has one. */
export const id = pipe(string(), regex(/^[0-9a-f]{32}$/));
export const whole = (least: number, most: number, message?: Text) =>
  pipe(number(message), integer(message), minValue(least, message), maxValue(most, message));
export const text = (most: number) => pipe(string(), maxLength(most));
/** How much of a list was given before. */
export const offset = whole(0, Number.MAX_SAFE_INTEGER);
