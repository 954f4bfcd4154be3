import { type Context, type ReactNode, useContext } from 'react';

/**
 * Shows something that changes often inside a parent that is costly to render, such as a scroll view. The content comes
 * through a context, so that the parent does not re-render with it.
 */
export function Slot({ content }: { content: Context<ReactNode> }) {
  return useContext(content);
}
