import type { Shape } from '../ui/iconShapes';

/** Icon shapes for the format bar, drawn on the same grid as all other icons. */
export const NOTE_GLYPHS: Record<string, Shape> = {
  bold: { line: 'M7.5 5h5.5a3.4 3.4 0 0 1 0 6.9H7.5zM7.5 11.9h6.5a3.55 3.55 0 0 1 0 7.1H7.5z', width: 2.4 },
  italic: { line: 'M10.5 5h6.5M7 19h6.5M13.75 5l-3.5 14' },
  underline: { line: 'M7.5 4.5v6a4.5 4.5 0 0 0 9 0v-6M6.5 19.75h11' },
  strike: {
    line: 'M16.4 7.7C15.8 5.7 14.2 4.5 12 4.5c-2.6 0-4.5 1.4-4.5 3.5 0 1.6 1 2.7 2.7 3.3M4.5 12h15M7.4 15.8c.5 2.3 2.2 3.7 4.7 3.7 2.7 0 4.5-1.4 4.5-3.6 0-.7-.2-1.3-.5-1.8',
  },
  code: { line: 'M8.5 7 3.75 12l4.75 5M15.5 7l4.75 5-4.75 5' },
  highlight: { line: 'M8.75 14 16 4.25l4 3L12.75 17l-4.250.75zM4 20.25h9.5' },
  codeBlock: {
    line: 'M6.5 4h11A2.5 2.5 0 0 1 20 6.5v11a2.5 2.5 0 0 1-2.5 2.5h-11A2.5 2.5 0 0 1 4 17.5v-11A2.5 2.5 0 0 1 6.5 4zM10.25 9 7.5 12l2.75 3M13.75 9l2.75 3-2.75 3',
  },
};
