import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useDispatch, useSelector } from 'react-redux';
import { DATE_HEADER_FORMATS, formatDateHeader } from '../calendar/dateHeaders';
import { changeLanguage } from '../i18n/i18n';
import { LANGUAGES } from '../i18n/languages';
import { selectDefaultListId } from '../store/listsSlice';
import { setDateHeaderFormat, setDefaultListId, setLanguage, setThemeMode } from '../store/settingsSlice';
import type { RootState } from '../store/state';
import { useTheme } from '../ui/useTheme';
import { applyThemeWithTransition } from './applyThemeWithTransition';
import { ChoicePage } from './ChoicePage';

const THEMES = ['system', 'light', 'dark'] as const;

export function ThemeSettings() {
  const { t } = useTranslation();
  const dispatch = useDispatch();
  const themeMode = useSelector((state: RootState) => state.settings.themeMode);
  return (
    <ChoicePage
      title={t('theme.title')}
      choices={THEMES.map((mode) => ({
        key: mode,
        label: t(`theme.${mode}`),
        isChosen: mode === themeMode,
        onPress: ({ nativeEvent: { pageX: x, pageY: y } }) => {
          if (mode === themeMode) return;
          // A press from the keyboard has no coordinates. The new theme then spreads from the middle of the screen.
          const origin = x || y ? { x, y } : undefined;
          applyThemeWithTransition(() => void dispatch(setThemeMode(mode)), { origin });
        },
      }))}
    />
  );
}

export function LanguageSettings() {
  const { t } = useTranslation();
  const dispatch = useDispatch();
  const language = useSelector((state: RootState) => state.settings.language);
  return (
    <ChoicePage
      title={t('language.title')}
      choices={[null, ...LANGUAGES].map((code) => ({
        key: code ?? 'system',
        label: t(`language.${code ?? 'system'}`),
        isChosen: (language ?? null) === code,
        onPress: () => {
          dispatch(setLanguage(code));
          changeLanguage(code);
        },
      }))}
    />
  );
}

export function DateFormatSettings() {
  const { t, i18n } = useTranslation();
  const dispatch = useDispatch();
  const chosen = useSelector((state: RootState) => state.settings.dateHeaderFormat);
  return (
    <ChoicePage
      title={t('dateFormat.title')}
      choices={DATE_HEADER_FORMATS.map((format) => ({
        key: format,
        label: formatDateHeader(new Date(), format, i18n.language),
        isChosen: format === chosen,
        onPress: () => void dispatch(setDateHeaderFormat(format)),
      }))}
    />
  );
}

export function DefaultListSettings() {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const dispatch = useDispatch();
  const chosen = useSelector(selectDefaultListId);
  const lists = useSelector((state: RootState) => state.lists.lists);
  const choices = [{ id: null, list: t('defaultList.all'), color: null }, ...lists];
  return (
    <ChoicePage
      title={t('defaultList.title')}
      footer={t('defaultList.footer')}
      choices={choices.map(({ id, list, color }) => ({
        key: id ?? 'all',
        label: list,
        isChosen: id === (chosen ?? null),
        onPress: () => void dispatch(setDefaultListId(id)),
        before: <View style={[styles.dot, { backgroundColor: color || colors.textDim }]} />,
      }))}
    />
  );
}

const styles = StyleSheet.create({
  dot: { width: 12, height: 12, marginLeft: 10, borderRadius: 6 },
});
