import { ArchiveIcon, EditIcon } from '../ui/icons';
import { PlainText, PlainView } from '../ui/Plain';
import { DragHandle } from './DragHandle';
import type { FaceProps } from './faceProps';
import { NewRowDot, newRowDotLeft } from './NewRowDot';
import { EDIT_ICON_SIZE, NOTE_DIM_OPACITY, NOTE_DOT_PINNED_SIZE, NOTE_DOT_SIZE, NOTE_ICON_SIZE } from './rowMetrics';

function Glyph({ row, setting, editing }: FaceProps) {
  const { secondaryInkColor } = setting.look.palette;
  if (editing) return <EditIcon size={EDIT_ICON_SIZE} color={secondaryInkColor} />;
  if (row.ar) return <ArchiveIcon size={NOTE_ICON_SIZE} color={secondaryInkColor} />;
  const size = row.p ? NOTE_DOT_PINNED_SIZE : NOTE_DOT_SIZE;
  const color = row.col ?? secondaryInkColor;
  return <PlainView style={{ width: size, height: size, borderRadius: size / 2, backgroundColor: color }} />;
}

export function NoteRow({ row, setting, editing }: FaceProps) {
  const { styles } = setting.look;
  const isDim = !editing && (!row.col || !!row.ar);
  return (
    <>
      <PlainView style={styles.surface}>
        <PlainView style={[styles.box, isDim && { opacity: NOTE_DIM_OPACITY }]}>
          <Glyph row={row} setting={setting} editing={editing} />
        </PlainView>
        <PlainText numberOfLines={1} style={row.h ? styles.emptyTitle : styles.title}>
          {row.t}
        </PlainText>
        {setting.dragEnabled && row.dr && !editing && <DragHandle setting={setting} style={styles.handle} slides />}
      </PlainView>
      {row.nw && !editing && <NewRowDot left={newRowDotLeft(0)} color={row.nw} pulseStyle={setting.newDotStyle} />}
    </>
  );
}
