import { type ReactNode, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, ScrollView, StyleSheet, Text, TextInput, View } from 'react-native';
import { useDispatch } from 'react-redux';
import { changeLanguage } from '../../src/i18n/i18n';
import { BottomSheet, type BottomSheetHandle } from '../../src/ui/BottomSheet';
import { onColorFor } from '../../src/ui/colorContrast';
import { PALETTE } from '../../src/ui/colorThemes';
import * as icons from '../../src/ui/icons';
import { SKETCH_ICON_NAMES, SketchIcon } from '../../src/ui/SketchIcon';
import { getSettingsRowStyle, SettingsCardSection, settingsStyles, Toggle } from '../../src/ui/settingsParts';
import { SummaryCard, ToastFace, type ToastFaceProps } from '../../src/ui/ToastFace';
import { toast } from '../../src/ui/toast';
import { variantConfig } from '../../src/ui/toastQueue';
import { FONTS, mono, sans, userText } from '../../src/ui/typography';
import { useTheme } from '../../src/ui/useTheme';

const { Drawing: _, ...namedIcons } = icons;
const ICONS = Object.entries(namedIcons) as Array<[string, (props: icons.IconProps) => ReactNode]>;

function Section({ title, children }: { title: string; children: ReactNode }) {
  const { colors } = useTheme();
  return (
    <View style={styles.section}>
      <Text style={[settingsStyles.header, { color: colors.accentInk, paddingLeft: 0 }]}>{title}</Text>
      {children}
    </View>
  );
}

function Colours() {
  const { colors } = useTheme();
  return (
    <View style={styles.grid}>
      {Object.entries({ ...colors, ...PALETTE }).map(([name, color]) => (
        <View key={name} style={[styles.swatch, { backgroundColor: color, borderColor: colors.line2 }]}>
          <Text style={sans(10, '500', { color: color.startsWith('rgba') ? colors.text : onColorFor(color) })}>
            {name}
          </Text>
        </View>
      ))}
    </View>
  );
}

const SAMPLE = 'Ąžuolas žydi, 12:45';
const TYPE = {
  'display 34': { fontFamily: FONTS.display, fontSize: 34, letterSpacing: -0.6 },
  'display 26': { fontFamily: FONTS.display, fontSize: 26, letterSpacing: -0.4 },
  'sans 17 / 600': sans(17, '600'),
  'sans 16': sans(16),
  'sans 13': sans(13),
  'mono 12': mono(12),
  'mono 12 / 600': mono(12, '600'),
  'user 16': userText(16),
  'user 16 italic': userText(16, { italic: true }),
  'user 16 bold italic': userText(16, { italic: true, weight: 'bold' }),
};

function Type() {
  const { colors } = useTheme();
  return Object.entries(TYPE).map(([name, style]) => (
    <View key={name} style={styles.typeRow}>
      <Text style={mono(11, '400', { color: colors.textMute, width: 130 })}>{name}</Text>
      <Text style={[style, { color: colors.text }]}>{SAMPLE}</Text>
    </View>
  ));
}

function Icons() {
  const { colors } = useTheme();
  return (
    <View style={styles.grid}>
      {ICONS.map(([name, Icon]) => (
        <View key={name} style={styles.icon}>
          <View style={styles.sizes}>
            {[16, 24, 48].map((size) => (
              <Icon key={size} size={size} color={colors.icon} />
            ))}
          </View>
          <Text style={mono(9, '400', { color: colors.textMute })}>{name.replace('Icon', '')}</Text>
        </View>
      ))}
      {SKETCH_ICON_NAMES.map((name) => (
        <View key={name} style={[styles.tile, { backgroundColor: colors.bgRaised }]}>
          <SketchIcon name={name} size={52} color={colors.icon} />
          <Text style={sans(13, '500', { color: colors.text })}>{name}</Text>
        </View>
      ))}
    </View>
  );
}

function useToastLook(): ToastFaceProps {
  const { colors } = useTheme();
  return {
    icon: '',
    iconUri: '',
    title: '',
    message: '',
    actionLabel: '',
    heroDay: '22',
    heroWeekday: 'tuesday',
    heroMonth: 'December',
    carriedCount: 2,
    newCount: 11,
    surfaceColor: colors.chromeFill,
    inkColor: colors.text,
    mutedInkColor: colors.textDim,
    brandColor: colors.accent,
    dangerColor: colors.red,
    onToastActionPress() {},
  };
}

function Toasts() {
  const look = useToastLook();
  const { t } = useTranslation();
  const surface = { backgroundColor: look.surfaceColor, borderRadius: 22 };
  return (
    <View style={{ gap: 10 }}>
      {Object.values(variantConfig).map(({ icon }, index) => (
        <View key={icon} style={surface}>
          <ToastFace
            {...look}
            icon={icon}
            title={t('settings.exactAlarmsOff')}
            message={index % 2 ? t('settings.deleteAccountFooter') : ''}
            actionLabel={index > 2 ? t('settings.exactAlarmsOffAction') : ''}
          />
        </View>
      ))}
      <View style={[surface, { borderRadius: 44, height: 319 }]}>
        <SummaryCard
          {...look}
          title={t('summaryCard.plannedOne', { name: 'Paskambinti į banką' })}
          message={t('summaryCard.sentence', {
            total: t('summaryCard.tasksToday', { count: 13 }),
            parts: t('summaryCard.carriedPart', { count: 2 }),
          })}
        />
      </View>
    </View>
  );
}

function SettingsRow({
  icon: Icon,
  label,
  value,
  children,
}: {
  icon: typeof icons.BellIcon;
  label: string;
  value?: string;
  children?: ReactNode;
}) {
  const { colors } = useTheme();
  const { settingsRowStyles, settingsRowTouchableStyles } = getSettingsRowStyle(0, 1);
  return (
    <Pressable
      style={({ pressed }) => [...settingsRowTouchableStyles, pressed && { backgroundColor: colors.highlight }]}
    >
      <View style={settingsRowStyles}>
        <Icon size={18} color={colors.textDim} style={settingsStyles.icon} />
        <View style={settingsStyles.rowContainer}>
          <View style={settingsStyles.leftContainer}>
            <Text style={[settingsStyles.rowText, { color: colors.text }]}>{label}</Text>
          </View>
          <View style={settingsStyles.rightContainer}>
            {!!value && <Text style={[settingsStyles.secondaryText, { color: colors.textDim }]}>{value}</Text>}
            {children ?? <icons.ChevronIcon size={18} color={colors.textDim} />}
          </View>
        </View>
      </View>
    </Pressable>
  );
}

function Blocks() {
  const { t } = useTranslation();
  const [on, setOn] = useState(true);
  return (
    <>
      <SettingsCardSection title={t('settingsSections.notifications')} footer={t('settings.dailyReminderFooter')}>
        <SettingsRow icon={icons.DailyIcon} label={t('settings.dailyReminder')}>
          <Toggle value={on} onValueChange={setOn} />
        </SettingsRow>
        <SettingsRow icon={icons.ClockIcon} label={t('settings.dailyReminderTime')} value="9:00" />
        <SettingsRow icon={icons.BellIcon} label={t('settings.notifyBefore')} value="15 min" />
        <SettingsRow icon={icons.PersonIcon} label={t('settings.notifyAssignments')}>
          <Toggle value={false} onValueChange={() => {}} />
        </SettingsRow>
        <SettingsRow icon={icons.SharedIcon} label={t('settings.notifyShareInvites')}>
          <Toggle value disabled onValueChange={() => {}} />
        </SettingsRow>
      </SettingsCardSection>
      <SettingsCardSection
        destructive
        title={t('settingsSections.dangerZone')}
        footer={t('settings.deleteAccountFooter')}
      >
        <SettingsRow icon={icons.TrashIcon} label={t('settings.deleteAccount')} />
      </SettingsCardSection>
    </>
  );
}

function Button({ label, onPress }: { label: string; onPress(): void }) {
  const { colors } = useTheme();
  return (
    <Pressable onPress={onPress} role="button" style={[styles.button, { backgroundColor: colors.accent }]}>
      <Text style={sans(15, '600', { color: colors.onAccent })}>{label}</Text>
    </Pressable>
  );
}

function Sheets() {
  const { colors } = useTheme();
  const fitting = useRef<BottomSheetHandle>(null);
  const tall = useRef<BottomSheetHandle>(null);
  return (
    <View style={styles.grid}>
      <Button label="Fitting sheet" onPress={() => fitting.current?.present()} />
      <Button label="Tall sheet" onPress={() => tall.current?.present()} />
      <BottomSheet ref={fitting} label="Fitting" onDismiss={() => console.info('fitting dismissed')}>
        <View style={{ padding: 24, gap: 14 }}>
          <Text style={{ fontFamily: FONTS.display, fontSize: 22, color: colors.text }}>Help improve Tolvo?</Text>
          <Text style={sans(15, '400', { lineHeight: 21, color: colors.textDim })}>
            Share diagnostics from this phone. Off unless you say yes.
          </Text>
          <Button label="Share diagnostics" onPress={() => fitting.current?.dismiss()} />
        </View>
      </BottomSheet>
      <BottomSheet ref={tall} label="Tall" heights={[0.75, 0.95]} onDismiss={() => console.info('tall dismissed')}>
        <View style={{ padding: 24, gap: 14 }}>
          <TextInput
            placeholder="Name"
            placeholderTextColor={colors.textMute}
            style={[
              userText(17),
              { color: colors.text, backgroundColor: colors.pillFill, padding: 14, borderRadius: 12 },
            ]}
          />
          {Array.from({ length: 30 }, (_, row) => (
            <Text key={row} style={sans(16, '400', { color: colors.text, paddingVertical: 8 })}>
              Row {row + 1}
            </Text>
          ))}
        </View>
      </BottomSheet>
    </View>
  );
}

function LiveToasts() {
  const undo = { label: 'Undo', onPress: () => console.info('undone') };
  const card = { heroDay: '22', heroWeekday: 'tuesday', heroMonth: 'December', carriedCount: 2, newCount: 11 };
  return (
    <View style={styles.grid}>
      <Button label="Success" onPress={() => toast.success('Saved')} />
      <Button label="Undo" onPress={() => toast.info('Moved to tomorrow', { id: 'undo', action: undo })} />
      <Button label="Ten" onPress={() => Array.from({ length: 10 }, (_, i) => toast.info(`Toast ${i + 1}`))} />
      <Button
        label="Card"
        onPress={() =>
          toast.summary({ ...card, title: 'Today: Call the bank', message: '13 tasks today · 2 carried over' })
        }
      />
    </View>
  );
}

const SECTIONS = { Sheets, LiveToasts, Toasts, Blocks, Icons, Type, Colours };

export function LooksPage() {
  const { colors, dark } = useTheme();
  const { i18n } = useTranslation();
  const dispatch = useDispatch();
  return (
    <ScrollView style={{ backgroundColor: colors.bgCanvas }} contentContainerStyle={styles.page}>
      <View style={styles.grid}>
        <Button
          label={dark ? 'Light' : 'Dark'}
          onPress={() => dispatch({ type: 'theme', payload: dark ? 'light' : 'dark' })}
        />
        <Button
          label={i18n.language === 'lt' ? 'English' : 'Lietuviškai'}
          onPress={() => changeLanguage(i18n.language === 'lt' ? 'en' : 'lt')}
        />
      </View>
      {Object.entries(SECTIONS).map(([title, Body]) => (
        <Section key={title} title={title}>
          <Body />
        </Section>
      ))}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  page: { padding: 16, paddingBottom: 60 },
  section: { marginBottom: 20 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  swatch: { width: 112, height: 52, borderRadius: 10, borderWidth: 1, padding: 7 },
  typeRow: { flexDirection: 'row', alignItems: 'center', paddingVertical: 4 },
  icon: { width: 124, alignItems: 'center', gap: 4, paddingVertical: 8 },
  sizes: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  tile: { width: 84, alignItems: 'center', gap: 8, paddingVertical: 7, borderRadius: 16 },
  button: { height: 40, borderRadius: 20, paddingHorizontal: 18, justifyContent: 'center', alignItems: 'center' },
});
