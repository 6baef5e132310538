import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel, showWhileWaiting } from '@/core/infoPanel';
import { navigation, useBackHandler, useUnsavedCheck } from '@/core/navigation';
import { translate } from '@/core/translate';
import { HiddenCodeEntry } from '@/framework/barcode/HiddenCodeEntry';
import { BottomBarButton } from '@/ui/buttons/BottomBarButton';
import { NuvActionButton } from '@/ui/buttons/NuvActionButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { confirmDiscard } from '@/ui/dialogs/leaveScreen';
import { ConfirmBlocker, useConfirmBlocker } from '@/ui/fields/editing';
import type { FieldAction } from '@/ui/fields/Field';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';
import { TabBar } from '@/ui/page/TabBar';
import { NuvListPageView } from './ListView';
import type { ListModel } from './listModel';
import type { ListState } from './listState';
import { addActions } from './rowActions';
import { NuvListSearchBar } from './SearchBar';
import { allowedActions } from './standardActions';
import { type Dialect, type ListContext, type ListDefinition, resolveValue } from './types';
import { useList } from './useList';

interface ListPageProps {
  componentId: string;
  def: ListDefinition<any, any>;
  dialect: Dialect;
  [prop: string]: any;
}

/** The screen of every list that `defineList` makes. */
export function NuvListPageBase({ def, dialect, ...props }: ListPageProps) {
  const { componentId } = props;
  const { model, state, tabs = [], tab, setTab } = useList(def, dialect, props);
  const reason = state?.phase === 'left' ? state.reasons : undefined;

  useEffect(() => {
    if (!reason) return;
    infoPanel.updatePanel(reason, 'Warning');
    navigation.pop(componentId);
  }, [reason, componentId]);

  const rowsToHandOver = (model && state && model.selection.rowsToHandOver(state.selected)) ?? [];
  const hasSelection =
    state?.list.screenParams.mode === 'pickMany' &&
    state.selected !== state.list.screenParams.selectedRows &&
    rowsToHandOver.length > 0;
  /** Closes the list. Asks first if rows are selected that haven't been handed over. */
  const leave = async () => {
    if (!hasSelection || (await confirmDropSelection(rowsToHandOver.length))) navigation.pop(componentId);
  };
  useBackHandler(() => {
    void leave();
    return true;
  }, hasSelection);
  useUnsavedCheck(() => hasSelection);

  const count = rowsToHandOver.length ? ` (${rowsToHandOver.length})` : '';
  const title = state ? translate._(resolveValue(def.title, state.list)) + count : '';
  return (
    <View style={styles.page}>
      <NuvNavbar
        title={title}
        onBack={() => void leave()}
        actions={state && toolbarActions(def, state.list)}
      />
      <HiddenCodeEntry onCode={props.onCode} />
      {tabs.length > 1 ? (
        <TabBar tabs={tabs.map(({ label }, key) => ({ key, label }))} selected={tab} onSelect={setTab} />
      ) : null}
      {model && state ? <Content key={tab} model={model} state={state} /> : <NuvSpinnerWithoutModal />}
    </View>
  );
}

/** Returns the icons for the bar at the top. */
const toolbarActions = ({ toolbar }: ListDefinition<any, any>, list: ListContext): FieldAction[] =>
  allowedActions(toolbar, undefined, list).map(({ text, icon = 'ellipsis-vertical', run }) => ({
    icon,
    label: text,
    onPress: () => void run(undefined, list),
  }));

/** Asks the user whether to leave, though the selected rows haven't been handed over. */
const confirmDropSelection = (count: number): Promise<boolean> =>
  confirmDiscard(
    `${count} ${translate._('kayıt seçtiniz. Seçimi aktarmadan çıkmak istiyor musunuz?')}`,
    'Seçim Aktarılmadı',
  );

/** Draws the headers, the search bar, the rows and the round button of one tab. */
function Content({ model, state }: { model: ListModel; state: ListState }) {
  const { isBlocked, block } = useConfirmBlocker();
  if (state.phase === 'left') return null;
  return (
    <>
      {model.body.headers?.map((Header, at) => (
        <Header key={at} list={state.list} />
      ))}
      {state.phase === 'noRight' ? null : <NuvListSearchBar model={model} state={state} />}
      <ConfirmBlocker value={block}>
        <NuvListPageView model={model} state={state} />
      </ConfirmBlocker>
      {state.phase === 'ready' ? <SelectionBar model={model} state={state} /> : null}
      <BottomBarButton>
        <ActionButton model={model} state={state} isHeld={isBlocked} />
      </BottomBarButton>
    </>
  );
}

/** Draws what the list says of the selected rows, such as their total, and a button that selects all rows. */
function SelectionBar({ model, state }: { model: ListModel; state: ListState }) {
  const { mode, props } = model.openedList.screenParams;
  if (mode !== 'pickMany') return null;
  const text = model.body.pick?.describeSelection?.(
    model.selection.rowsToHandOver(state.selected),
    state.list,
  );
  const rows = props.offersSelectAll ? model.selectableRows : [];
  if (!text && !rows.length) return null;
  const areAllSelected = state.nextPage === 'end' && rows.every(model.selection.has);
  return (
    <View style={styles.selection}>
      {rows.length ? (
        <NuvButton
          text={translate._(areAllSelected ? 'Hepsini kaldır' : 'Hepsini seç')}
          onPress={() =>
            areAllSelected ? model.selection.deselectAll(rows) : void showWhileWaiting(model.selectAll())
          }
        />
      ) : null}
      <Text role="status" style={styles.selectionText}>
        {text}
      </Text>
    </View>
  );
}

/** Draws the round button: it adds a record or, where several rows are picked, hands them over. */
function ActionButton({ model, state, isHeld }: { model: ListModel; state: ListState; isHeld: boolean }) {
  if (model.openedList.screenParams.mode === 'pickMany') {
    const rowsToHandOver = model.selection.rowsToHandOver(state.selected);
    /** Hands the picked rows to the opening screen, or shows why that isn't possible yet. */
    const handOver = () => {
      if (isHeld) return infoPanel.updatePanel('Kırmızı alanı düzeltin.', 'Warning');
      const { createAnswer } = model.body.pick ?? {};
      const rows = rowsToHandOver.map(model.withHiddenValues);
      const given = createAnswer ? createAnswer(rows, state.list) : rows;
      if (typeof given === 'string') infoPanel.updatePanel(given, 'Warning');
      else navigation.closeWithAnswer(model.openedList.componentId, given);
    };
    return (
      <NuvActionButton
        isInBottomBar
        label={`${translate._('Tamam')} (${rowsToHandOver.length})`}
        customIcon="checkmark"
        color={colors.ACTIONPOSITIVE}
        onPress={handOver}
      />
    );
  }
  const entries = addActions(model, state.list);
  if (!entries.length) return null;
  const button = model.body.addButton;
  const run = (entry: (typeof entries)[number]) => void entry.run(undefined, state.list);
  if (entries.length === 1)
    return (
      <NuvActionButton
        isInBottomBar
        label={entries[0]!.text}
        customIcon={button?.icon}
        onPress={() => run(entries[0]!)}
      />
    );
  const items = entries.map(entry => ({
    key: entry.key,
    value: entry.text,
    icon: entry.icon,
    onPress: () => run(entry),
  }));
  return (
    <NuvActionButton isInBottomBar label={button?.label ?? 'Ekle'} customIcon={button?.icon} items={items} />
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.LISTBACKGROUND },
  selection: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 12,
    paddingVertical: 4,
    backgroundColor: colors.TEXTLIGHT,
  },
  selectionText: {
    flex: 1,
    textAlign: 'right',
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    color: colors.TEXTDARK,
  },
});
