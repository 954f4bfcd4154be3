import { isRecord } from '../src/lib/keyed';
import { Refusal } from './refusal';

// Functions that read and check the fields of a request. One invalid field refuses the whole request.

export type Fields = Record<string, unknown>;

const invalid = (name: string) => new Refusal(400, 'INVALID_REQUEST', `"${name}" is missing or not valid`);

export function textOf(fields: Fields, name: string, maxLength = 500): string {
  const value = fields[name];
  if (typeof value !== 'string' || !value || value.length > maxLength) throw invalid(name);
  return value;
}

/** Null for a field that is absent, null or empty. */
export function optionalText(fields: Fields, name: string, maxLength = 500): string | null {
  return fields[name] == null || fields[name] === '' ? null : textOf(fields, name, maxLength);
}

export function wholeNumberOf(fields: Fields, name: string, min: number, max: number): number {
  const value = fields[name];
  if (!Number.isInteger(value) || (value as number) < min || (value as number) > max) throw invalid(name);
  return value as number;
}

export function optionalWholeNumber(fields: Fields, name: string, min: number, max: number): number | null {
  return fields[name] == null ? null : wholeNumberOf(fields, name, min, max);
}

export function choiceOf<Choice extends string>(fields: Fields, name: string, choices: readonly Choice[]): Choice {
  const value = fields[name];
  if (!choices.includes(value as Choice)) throw invalid(name);
  return value as Choice;
}

export function recordsOf(fields: Fields, name: string, maxCount: number): Fields[] {
  const value = fields[name];
  if (!Array.isArray(value) || value.length > maxCount || !value.every(isRecord)) throw invalid(name);
  return value;
}

export function textsOf(fields: Fields, name: string, maxCount: number): string[] {
  const value = fields[name];
  if (!Array.isArray(value) || value.length > maxCount || !value.every((item) => typeof item === 'string'))
    throw invalid(name);
  return value;
}

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

/** Returns the address trimmed and in lower case, the form in which accounts are compared. */
export function emailOf(fields: Fields): string {
  const email = textOf(fields, 'email', 320).trim().toLowerCase();
  if (!EMAIL.test(email)) throw new Refusal(400, 'INVALID_EMAIL', 'Enter a valid email address.');
  return email;
}
