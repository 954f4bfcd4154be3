import type { Node } from 'prosemirror-model';
import { type Mapping, Mapping as Maps, type Step } from 'prosemirror-transform';

/** Rebases steps: adapts them to the document as it is after the changes in `over`. */
function rebase(steps: Step[], over: Mapping): Step[] {
  const done: { step: Step; at: number }[] = [];
  for (const [at, step] of steps.entries()) {
    const undone = steps.slice(0, at).map((other) => other.getMap().invert());
    const mapping = new Maps([...undone.reverse(), ...over.maps]);
    // Each is linked to its own undoing. Otherwise a step within the text of an earlier one would be dropped, and the next
    // letter would delete its words from the note.
    for (const other of done) mapping.appendMap(other.step.getMap(), at - 1 - other.at);
    const moved = step.map(mapping);
    if (moved) done.push({ step: moved, at });
  }
  return done.map(({ step }) => step);
}

/**
 * Other devices' changes of the paragraph in which an IME composition is going on. They wait until it has ended, since
 * the keyboard would otherwise repeat a word.
 */
export class HeldSteps {
  private steps: Step[] = [];

  isEmpty(): boolean {
    return !this.steps.length;
  }

  hold(step: Step): void {
    this.steps.push(step);
  }

  /** Adapts the held steps to a change that has just been made in the document. */
  rebase(over: Mapping): void {
    if (this.steps.length) this.steps = rebase(this.steps, over);
  }

  /** The document with the held steps applied. Edits are reported in this form, or they would undo these steps. */
  appliedTo(document: Node): Node {
    return this.steps.reduce((doc, step) => step.apply(doc).doc ?? doc, document);
  }

  /** Converts a position in the present document to one in the document with the held steps applied. */
  map(position: number): number {
    return this.steps.reduce((at, step) => step.getMap().map(at, -1), position);
  }

  /** Returns all held steps and forgets them. */
  take(): Step[] {
    return this.steps.splice(0);
  }
}
