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

/** Other devices' steps in the paragraph of a composition. They wait for its end, or the keyboard repeats a word. */
export class HeldSteps {
  private steps: Step[] = [];

  isEmpty(): boolean {
    return !this.steps.length;
  }

  hold(step: Step): void {
    this.steps.push(step);
  }

  /** Follows a change of the document below the steps. */
  rebase(over: Mapping): void {
    if (this.steps.length) this.steps = rebase(this.steps, over);
  }

  /** The document as it will be with the steps. The next reported edit would otherwise undo them. */
  appliedTo(document: Node): Node {
    return this.steps.reduce((doc, step) => step.apply(doc).doc ?? doc, document);
  }

  /** Where a position of the present document lies in that one. */
  map(position: number): number {
    return this.steps.reduce((at, step) => step.getMap().map(at, -1), position);
  }

  /** Hands the steps out; none is held from then on. */
  take(): Step[] {
    return this.steps.splice(0);
  }
}
