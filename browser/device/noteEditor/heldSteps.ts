import type { Node } from 'prosemirror-model';
import { type Mapping, Mapping as Maps, type Step, type StepMap } from 'prosemirror-transform';

/** Rebases steps: adapts them to the document as it is after the changes in `over`. */
function rebase(steps: Step[], over: Mapping): Step[] {
  const done: Step[] = [];
  const undone: StepMap[] = [];
  for (const step of steps) {
    const moved = step.map(new Maps([...undone, ...over.maps, ...done.map((other) => other.getMap())]));
    undone.unshift(step.getMap().invert());
    if (moved) done.push(moved);
  }
  return done;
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
