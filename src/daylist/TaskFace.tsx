import { Text, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { EditIcon, PersonIcon } from '../ui/icons';
import { Picture } from '../ui/Picture';
import { PlainView } from '../ui/Plain';
import { CheckboxFace } from './Checkbox';
import { ChipFace } from './ChipFace';
import { CompletionSweep } from './CompletionSweep';
import { DragHandle } from './DragHandle';
import type { FaceProps } from './faceProps';
import { NewRowDotFace, newRowDotLeft } from './NewRowDot';
import { RowTitle } from './RowTitle';
import type { RowLook } from './rowLook';
import { AVATAR_GLYPH_SHARE, AVATAR_SIZE, EDIT_ICON_SIZE } from './rowMetrics';
import { rowPartId } from './rowParts';

function Avatars({ row, look: { styles, palette } }: { row: FaceProps['row']; look: RowLook }) {
  return (
    <View style={styles.avatars} aria-hidden>
      {row.av?.map((person, index) => (
        <View key={index} style={[styles.avatar, index > 0 && [styles.nextAvatar, { zIndex: -index }]]}>
          {person.u ? (
            <Picture uri={person.u} style={styles.avatarPicture} />
          ) : person.i ? (
            <Text style={styles.initial}>{person.i}</Text>
          ) : (
            <PersonIcon size={Math.round(AVATAR_SIZE * AVATAR_GLYPH_SHARE)} color={palette.onMediaColor} />
          )}
        </View>
      ))}
      {!!row.avo && <Text style={styles.moreAvatars}>+{row.avo}</Text>}
    </View>
  );
}

interface TaskFaceProps extends FaceProps {
  /** As the user has just asked for it, which the row itself may not say yet. */
  completed: boolean;
}

export function TaskFace({ row, setting, editing, completed }: TaskFaceProps) {
  const { look, dragEnabled, trailingBadge, trailingFill, badgeStyle, fillStyle } = setting;
  const { styles, palette } = look;
  return (
    <>
      <PlainView style={styles.surface}>
        <CompletionSweep taskId={row.id} completed={completed} color={row.col} />
        <PlainView
          nativeID={rowPartId('check', row.id)}
          role="checkbox"
          aria-checked={completed}
          aria-readonly={!!row.ro}
          aria-label={row.t}
          tabIndex={0}
          style={styles.box}
        >
          {editing ? (
            <EditIcon size={EDIT_ICON_SIZE} color={palette.secondaryInkColor} />
          ) : (
            <CheckboxFace
              isChecked={completed}
              color={row.col ?? palette.ringColor}
              pinned={!!row.p}
              readOnly={!!row.ro}
              trailingFill={trailingFill && !completed ? row.tf : 0}
              fillStyle={fillStyle}
            />
          )}
        </PlainView>
        {!!row.tm && (
          <View style={row.od ? styles.overdue : styles.timeGap}>
            <Text style={row.od ? styles.overdueTime : styles.time}>{row.tm}</Text>
          </View>
        )}
        <RowTitle row={row} completed={completed} look={look} />
        {!editing && (
          <>
            {row.ch && (
              <View style={styles.trailing}>
                <ChipFace chip={row.ch} palette={palette} id={rowPartId('chip', row.id)} />
              </View>
            )}
            {row.av && <Avatars row={row} look={look} />}
            {trailingBadge && !!row.td && (
              <Animated.View style={[styles.trailing, badgeStyle]}>
                <Text style={styles.badge} aria-label={row.ta}>
                  {row.td}d
                </Text>
              </Animated.View>
            )}
            {!!row.pl && <Text style={[styles.trailing, styles.planned]}>{row.pl}</Text>}
            {dragEnabled && row.dr && <DragHandle setting={setting} style={styles.handle} slides />}
          </>
        )}
      </PlainView>
      {row.nw && !editing && <NewRowDotFace left={newRowDotLeft(0)} ink={row.nw} pulseStyle={setting.pulseStyle} />}
    </>
  );
}
