import { useLayoutEffect, useRef, useState } from 'react';

type Handlers = Record<string, ((...args: any[]) => any) | undefined>;

/** The same record at every render, whose methods call the latest handlers. Its keys are those of the first render. */
export function useStableHandlers<Given extends Handlers>(handlers: Given): Given {
  const latest = useRef(handlers);
  useLayoutEffect(() => {
    latest.current = handlers;
  });
  const [stable] = useState(
    () =>
      Object.fromEntries(
        Object.keys(handlers).map((key) => [key, (...args: unknown[]) => latest.current[key]?.(...args)]),
      ) as Given,
  );
  return stable;
}
