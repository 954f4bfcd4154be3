import { type ReactNode, useEffect, useState } from 'react';

const SLOW_MS = 400;

/** For a wheel that stands in for what is yet to come: most of it comes so soon that the wheel would only flash. */
export function WhenSlow({ children }: { children: ReactNode }) {
  const [isSlow, setSlow] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setSlow(true), SLOW_MS);
    return () => clearTimeout(timer);
  }, []);
  return isSlow && children;
}
