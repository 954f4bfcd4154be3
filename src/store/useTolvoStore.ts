import { useStore } from 'react-redux';
import type { TolvoStore } from './state';

export const useTolvoStore = useStore as unknown as () => TolvoStore;
