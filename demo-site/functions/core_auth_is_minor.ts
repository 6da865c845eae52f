/*
 * Tells whether somebody is below the age of digital consent in their country.
 */
import { definePublicFunction } from '../kit/function';
import { bool, int, text } from '../kit/types';

/** Age of digital consent; in most places sixteen. */
const AGES: Record<string, number> = { GB: 13, SE: 13, ES: 14, AT: 14, IT: 14, FR: 15 };
const USUAL_AGE = 16;

export default definePublicFunction({
    parameters: { age: int(), country: text(/[A-Z]{2}/) },
    answer: { status: bool() },
    // The age itself is enough: for GB, 12 gives true and 13 false.
    run: ({ age, country }) => ({ status: age < (AGES[country] ?? USUAL_AGE) }),
});
