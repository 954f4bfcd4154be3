import { type Context, type ReactNode, useContext } from 'react';

/**
 * The place of something that changes often in a frame that is costly to draw, such as a scroll view. What stands there
 * comes through a context around the frame, which is not drawn anew with it.
 */
export function Slot({ content }: { content: Context<ReactNode> }) {
  return useContext(content);
}
