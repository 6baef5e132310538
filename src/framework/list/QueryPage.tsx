import { type ReactNode, useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { navigation } from '@/core/navigation';
import { useObservable } from '@/core/observable';
import { normalizeForSearch } from '@/core/text';
import { translate } from '@/core/translate';
import { type ListField, queryFields } from '@/framework/rows/listFields';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { useHasLittleHeight } from '@/ui/page/columns';
import { useLongWait } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';
import type { ListModel } from './listModel';
import type { ListState } from './listState';

export interface QueryPageProps {
  componentId: string;
  model: ListModel;
}

/**
 * The frame of the pages for sorts, filters and options. `onConfirm` applies the changes, then the page closes. The
 * back button closes it without a change.
 */
export function QueryPage(p: {
  componentId: string;
  title: string;
  confirm?: string;
  testID?: string;
  /** What would be confirmed is still being read. */
  disabled?: boolean;
  onConfirm: () => void;
  buttons?: ReactNode;
  top?: ReactNode;
  children: ReactNode;
}) {
  const low = useHasLittleHeight();
  const confirm = (
    <NuvButton
      text={translate._(p.confirm ?? 'Uygula')}
      testID={p.testID}
      disabled={p.disabled}
      color={colors.ACTIONPOSITIVE}
      style={low ? styles.inBar : styles.confirm}
      onPress={() => {
        p.onConfirm();
        navigation.pop(p.componentId);
      }}
    />
  );
  return (
    <View style={styles.page}>
      <NuvNavbar title={p.title} onBack={() => navigation.pop(p.componentId)}>
        {p.buttons}
      </NuvNavbar>
      {p.top}
      <ScrollView contentContainerStyle={styles.body} keyboardShouldPersistTaps="handled">
        {p.children}
      </ScrollView>
      {low ? <BottomBarButton>{confirm}</BottomBarButton> : <View style={styles.bottom}>{confirm}</View>}
    </View>
  );
}

export const useListState = (model: ListModel): ListState => useObservable(model.observableState);

function FieldsMissing({ model }: { model: ListModel }) {
  const isLong = useLongWait();
  useEffect(() => model.readFieldsAgain(), [model]);
  return (
    <View style={styles.search}>
      <NuvSpinner visible />
      {isLong ? (
        <NuvButton
          text={translate._('Tekrar Dene')}
          icon="refresh"
          onPress={() => model.readFieldsAgain({ evenIfPending: true })}
        />
      ) : null}
    </View>
  );
}

/**
 * Returns a search box, and those of the list's fields whose titles contain what is typed there; all fields if it is
 * empty. While the server's field list is missing, `fields` is [] and `box` asks the server for it, with a button for
 * another try.
 */
export function useFieldSearch(model: ListModel): { fields: ListField[]; box: ReactNode } {
  const [text, setText] = useState('');
  const known = useListState(model).fields;
  const wanted = normalizeForSearch(text.trim());
  const fields = queryFields(known).filter(
    field => field.show !== false && normalizeForSearch(field.title).includes(wanted),
  );
  const box = (
    <NuvTextInput
      label="Ara"
      hideLabel
      placeholder="Arama Yap"
      upper={false}
      value={text}
      // Some users look for a record here, and would only see an empty page.
      error={wanted && !fields.length ? 'Bu adda bir alan yok.' : undefined}
      onChange={value => setText(value ?? '')}
      actions={text ? [{ icon: 'close', label: 'Aramayı temizle', onPress: () => setText('') }] : undefined}
      style={styles.search}
    />
  );
  return { fields, box: known ? box : <FieldsMissing model={model} /> };
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  body: { padding: 12 },
  search: { marginHorizontal: 12, marginTop: 12, marginBottom: 0 },
  inBar: { minHeight: 44, width: 160, margin: 2, marginRight: 12 },
  confirm: { minHeight: 52 },
  bottom: { padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
});
