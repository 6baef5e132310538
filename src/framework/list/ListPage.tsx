import { useEffect } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/info';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/Icon';
import { TopBar } from '../TopBar';
import { addEntries, pressAdd } from './actions';
import { NuvListPageView } from './ListView';
import type { ListModel, ListState } from './model';
import { NuvListSearchBar } from './SearchBar';
import { type Dialect, type ListDef, resolve } from './types';
import { useList } from './useList';

export interface ListPageProps {
  componentId: string;
  def: ListDef<any, any>;
  dialect: Dialect;
  [prop: string]: any;
}

/** The screen of every declared list. */
export function NuvListPageBase({ def, dialect, ...props }: ListPageProps) {
  const { componentId } = props;
  const { model, state, tab, setTab } = useList(def, dialect, props);
  const reason = state?.phase === 'left' ? state.reasons : undefined;

  useEffect(() => {
    if (!reason) return;
    infoPanel.updatePanel(reason, 'Warning');
    navigation.pop(componentId);
  }, [reason, componentId]);

  const title = model ? resolve(def.title, model.context) : '';
  return (
    <View style={styles.page}>
      <TopBar title={title} onBack={() => navigation.pop(componentId)} />
      {def.tabs ? <Tabs labels={def.tabs.map(one => one.label)} chosen={tab} onChoose={setTab} /> : null}
      {model && state ? <Content key={tab} model={model} state={state} /> : null}
    </View>
  );
}

function Content({ model, state }: { model: ListModel; state: ListState }) {
  if (state.phase === 'left') return null;
  return (
    <>
      {model.body.top?.map((Header, at) => (
        <Header key={at} list={model.context} />
      ))}
      {state.phase === 'noRight' ? null : <NuvListSearchBar model={model} state={state} />}
      <NuvListPageView model={model} state={state} />
      <ActionButton model={model} state={state} />
    </>
  );
}

function ActionButton({ model, state }: { model: ListModel; state: ListState }) {
  const many = model.shared.opening.mode === 'pickMany';
  if (!many && !addEntries(model).length) return null;
  const count = state.selected.length;
  return (
    <Pressable
      role="button"
      testID="action-button"
      accessibilityLabel={many ? `${translate._('Tamam')} (${count})` : translate._('Ekle')}
      onPress={() =>
        many ? navigation.answer(model.shared.componentId, state.selected) : void pressAdd(model)
      }
      style={({ pressed }) => [styles.action, many && styles.confirm, pressed && styles.pressed]}
    >
      <Icon name={many ? 'ico_ok_light' : 'ico_add_light'} size={28} color={colors.TEXTLIGHT} />
      {many ? <Text style={styles.count}>{count}</Text> : null}
    </Pressable>
  );
}

function Tabs({
  labels,
  chosen,
  onChoose,
}: {
  labels: string[];
  chosen: number;
  onChoose: (tab: number) => void;
}) {
  return (
    <ScrollView horizontal role="tablist" style={styles.tabs} showsHorizontalScrollIndicator={false}>
      {labels.map((label, at) => (
        <Pressable
          key={label}
          role="tab"
          aria-selected={at === chosen}
          onPress={() => onChoose(at)}
          style={[styles.tab, at === chosen && styles.chosenTab]}
        >
          <Text style={[styles.tabText, at === chosen && styles.chosenText]}>{translate._(label)}</Text>
        </Pressable>
      ))}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.LISTBACKGROUND },
  tabs: {
    flexGrow: 0,
    backgroundColor: colors.TABBARBACKGROUND,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  tab: { minHeight: 48, minWidth: 90, paddingHorizontal: 16, alignItems: 'center', justifyContent: 'center' },
  chosenTab: { borderBottomWidth: 3, borderColor: colors.TABBARTEXTSELECTION },
  tabText: { fontSize: fonts.FONTSIZETABBAR, color: colors.TABBARTEXTDEFAULT },
  chosenText: { color: colors.TABBARTEXTSELECTION, fontWeight: 'bold' },
  action: {
    position: 'absolute',
    right: 16,
    bottom: 16,
    minWidth: 60,
    height: 60,
    paddingHorizontal: 16,
    borderRadius: 30,
    flexDirection: 'row',
    gap: 8,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.ACTIONBUTTONBACKGROUND,
    boxShadow: '0 2px 6px rgba(0, 0, 0, 0.35)',
  },
  confirm: { backgroundColor: colors.ACTIONPOSITIVE },
  pressed: { opacity: 0.75 },
  count: { color: colors.TEXTLIGHT, fontSize: fonts.FONTSIZEBUTTON, fontWeight: 'bold' },
});
