import type { RosterMember } from '../sharing/listRoster';
import {
  caretAfterEdit,
  findMentionToken,
  type MentionContext,
  type MentionMode,
  type MentionToken,
  mentionStripModel,
  NO_CANDIDATES,
} from './mentionTokens';

/** The two fields in which people can be mentioned: that for new tasks (composer) and that for edits (row). */
export type MentionOwner = 'composer' | 'row';

export interface MentionModel {
  mode: MentionMode;
  owner: MentionOwner | null;
  token: MentionToken | null;
  candidates: readonly RosterMember[];
}

export const HIDDEN_MODEL: MentionModel = Object.freeze({
  mode: 'hidden',
  owner: null,
  token: null,
  candidates: NO_CANDIDATES,
});

type Writer = (text: string, caret: number) => void;

const emptyField = () => ({ text: '', start: 0, end: 0, focusedAt: 0 });
const OWNERS: MentionOwner[] = ['composer', 'row'];
const NO_CONTEXT: MentionContext = { roster: [], assigneeIds: [], eligible: false, canShare: false, selfAlias: '' };

const sameToken = (a: MentionToken | null, b: MentionToken | null) =>
  a === b || (!!a && !!b && a.start === b.start && a.end === b.end && a.query === b.query);

const sameCandidates = (a: MentionModel['candidates'], b: MentionModel['candidates']) =>
  a === b || (a.length === b.length && a.every((member, index) => member === b[index]));

const sameModel = (a: MentionModel, b: MentionModel) =>
  a.mode === b.mode && a.owner === b.owner && sameToken(a.token, b.token) && sameCandidates(a.candidates, b.candidates);

/**
 * Tracks text, caret and focus of the fields for new tasks and for edits. From these it works out what the strip above
 * the field shows, such as people to mention.
 */
function createMentionStore() {
  const fields = { composer: emptyField(), row: emptyField() };
  const writers: Partial<Record<MentionOwner, Writer>> = {};
  const listeners = new Set<() => void>();
  let context = NO_CONTEXT;
  let model = HIDDEN_MODEL;
  let focusCount = 0;
  let writing = false;

  function nextModel(): MentionModel {
    const owner = OWNERS.reduce<MentionOwner | null>(
      (latest, one) => (fields[one].focusedAt > (latest ? fields[latest].focusedAt : 0) ? one : latest),
      null,
    );
    const field = owner && fields[owner];
    const token = field && findMentionToken(field.text, field.start, field.end);
    const { mode, candidates } = mentionStripModel({ ...context, token });
    return mode === 'hidden' ? HIDDEN_MODEL : { mode, owner, token: mode === 'tray' ? null : token, candidates };
  }

  function recompute(): void {
    const next = nextModel();
    if (sameModel(model, next)) return;
    model = next;
    for (const listener of [...listeners]) listener();
  }

  function reset(owner: MentionOwner, text?: string, caret?: number): void {
    const field = fields[owner];
    if (!field) return;
    field.text = typeof text === 'string' ? text : '';
    field.start = Number.isInteger(caret) ? (caret as number) : field.text.length;
    field.end = field.start;
    recompute();
  }

  return {
    getModel: () => model,

    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },

    setContext(given: Partial<MentionContext>): void {
      context = { ...NO_CONTEXT, ...given };
      recompute();
    },

    inputText: (owner: MentionOwner, text: string) =>
      reset(owner, text, fields[owner] && caretAfterEdit(fields[owner].text, typeof text === 'string' ? text : '')),

    /** Ignores a selection beyond the end of the text, since it belongs to an older text. */
    inputSelection(owner: MentionOwner, start: number, end = start): void {
      const field = fields[owner];
      if (!field || start > field.text.length || end > field.text.length) return;
      field.start = start;
      field.end = end;
      recompute();
    },

    focus(owner: MentionOwner, focused: boolean): void {
      if (!fields[owner]) return;
      fields[owner].focusedAt = focused ? ++focusCount : 0;
      recompute();
    },

    reset,
    isArmed: (owner: MentionOwner) => model.mode === 'candidates' && model.owner === owner,
    getText: (owner: MentionOwner) => fields[owner]?.text ?? '',
    /** True while `write` changes a field, so that listeners can tell that from typing. */
    isWriting: () => writing,

    registerWriter(owner: MentionOwner, writer: Writer): () => void {
      writers[owner] = writer;
      return () => {
        if (writers[owner] === writer) delete writers[owner];
      };
    },

    /** Puts a text and the caret into one of the two fields. False when that field is not mounted. */
    write(owner: MentionOwner, text: string, caret: number): boolean {
      const writer = writers[owner];
      if (!writer) return false;
      writing = true;
      try {
        reset(owner, text, caret);
      } finally {
        writing = false;
      }
      writer(text, caret);
      return true;
    },
  };
}

export const mentionStore = createMentionStore();
