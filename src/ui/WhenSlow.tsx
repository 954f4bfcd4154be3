import { type ReactNode, useEffect, useState } from 'react';

const SLOW_MS = 400;

/** Delays a loading spinner: most content loads so quickly that the spinner would only flash. */
export function WhenSlow({ children }: { children: ReactNode }) {
  const [isSlow, setSlow] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setSlow(true), SLOW_MS);
    return () => clearTimeout(timer);
  }, []);
  return isSlow && children;
}
