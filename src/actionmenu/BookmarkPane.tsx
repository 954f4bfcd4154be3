import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { BookmarkIcon } from '../ui/icons';
import { MAX_FONT_MULTIPLIER, sans, userText } from '../ui/typography';
import { keepsDraft, useBarPrefill } from './barPrefill';
import type { FormPaneProps } from './NewListPane';
import { PaneHeader } from './PaneHeader';
import { PaneTextField, type PaneTextFieldHandle } from './PaneTextField';

const LABEL_LIMIT = 120;

interface BookmarkPaneProps extends FormPaneProps {
  onAdd(label: string, options: { keepDraft: boolean }): void;
}

/** The form for a new bookmark. Its label begins with the text typed in the composer. */
export function BookmarkPane({ tokens, sideMargin, bottomInset, onBack, onAdd }: BookmarkPaneProps) {
  const { t } = useTranslation();
  const prefill = useBarPrefill(LABEL_LIMIT);
  const [label, setLabel] = useState(prefill.text);
  const paneRootRef = useRef<View>(null);
  const field = useRef<PaneTextFieldHandle>(null);
  const placeholder = t('bookmarkRow.untitled');
  const used = label.trim() || placeholder;
  const leave = (run: () => void) => () => {
    field.current?.blur();
    run();
  };

  const { inkMuted } = tokens;
  const rule = <View style={[styles.rule, { backgroundColor: tokens.divider }]} />;
  return (
    <View ref={paneRootRef} style={styles.pane}>
      <PaneHeader
        title={t('bookmarkPane.title')}
        actionLabel={t('bookmarkPane.add')}
        onBack={leave(onBack)}
        onAction={leave(() => onAdd(used, { keepDraft: keepsDraft(prefill, used) }))}
        tokens={tokens}
      />
      <ScrollView
        contentContainerStyle={{ paddingHorizontal: sideMargin, paddingBottom: 8 + bottomInset }}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="always"
      >
        <PaneTextField
          ref={field}
          label={t('bookmarkPane.labelLabel')}
          value={label}
          onChangeText={setLabel}
          placeholder={placeholder}
          maxLength={LABEL_LIMIT}
          tokens={tokens}
          leading={<BookmarkIcon size={18} color={inkMuted} />}
          paneRootRef={paneRootRef}
        />
        <View style={styles.preview} aria-hidden>
          {rule}
          <Text
            numberOfLines={1}
            maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
            style={[userText(12), styles.previewLabel, { color: inkMuted }]}
          >
            {used}
          </Text>
          {rule}
        </View>
        <Text maxFontSizeMultiplier={MAX_FONT_MULTIPLIER} style={[sans(13, '500'), styles.where, { color: inkMuted }]}>
          {t('bookmarkPane.where')}
        </Text>
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  pane: { flex: 1, width: '100%' },
  preview: { flexDirection: 'row', alignItems: 'center', gap: 12, marginTop: 24, paddingHorizontal: 4 },
  previewLabel: { flexShrink: 1, maxWidth: '70%', lineHeight: 16, letterSpacing: 0.6, textTransform: 'uppercase' },
  rule: { flex: 1, height: StyleSheet.hairlineWidth },
  where: { lineHeight: 16, marginTop: 12, textAlign: 'center' },
});
