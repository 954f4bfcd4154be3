import { useEffect, useState } from 'react';
import { App } from './App';
import { isStoreReady, launchOnce, onStoreReady } from './launch';

/** The root component: draws nothing until the store exists. */
export function SQLiteGate(rootProps: object) {
  const [ready, setReady] = useState(isStoreReady);

  useEffect(() => {
    const stopListening = onStoreReady(setReady);
    if (isStoreReady()) setReady(true);
    launchOnce();
    return stopListening;
  }, []);

  return ready ? <App {...rootProps} /> : null;
}

export default SQLiteGate;
