import {
  ActivityIndicator,
  Platform,
  Pressable,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { keyText } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import { currencySymbolsIn } from '@/framework/records/amountCurrency';
import { cellText } from '@/framework/rows/cellText';
import { columnOf, queryFields } from '@/framework/rows/listFields';
import { toggleOption, useOption } from '@/shell/options';
import { Icon } from '@/ui/buttons/Icon';
import { MoreButton } from '@/ui/buttons/MoreButton';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { Tick } from '@/ui/fields/Tick';
import { columnCount } from '@/ui/page/columns';
import { LoadingWithRetry, useRetry } from '@/ui/page/LoadingWithRetry';
import { VirtualList } from '@/ui/page/VirtualList';
import type { IconName } from '@/utils/images/icons';
import { columnTitles, DesignedRow, TableHeader } from '../rows/DesignedRow';
import { SwipeRow } from '../rows/SwipeRow';
import { useTableColumns } from '../rows/useTableColumns';
import type { ListModel } from './listModel';
import type { ListState } from './listState';
import { canChangeRow } from './openRecord';
import { QuantityInputs } from './QuantityInputs';
import {
  addActions,
  handleRowPress,
  nameOfRow,
  openRowMenu,
  pickAndRunReport,
  rowMenuActions,
} from './rowActions';
import { allowedActions, openMenuOnTap, showPhotos } from './standardActions';
import { type Row, resolveValue, rowWithTexts } from './types';

interface Props {
  model: ListModel;
  state: ListState;
}

/** Draws the rows, or what there is to say instead. */
export function NuvListPageView({ model, state }: Props) {
  const { rows, phase, design, types, valueTexts, selected, list } = state;
  const { width } = useWindowDimensions();
  const hasPicture = showsPictures(model, rows);
  const titles = columnTitles(design, createTitleFinder(state));
  const columns = useTableColumns({
    design,
    rows,
    textOf: (item, row) =>
      cellText(item, rowWithTexts(row, valueTexts, model.body.row), types, {
        currencyOf: currencySymbolsIn(model.body.method, row),
      }),
    titles,
    hasPicture,
    widthTaken: WIDTH_BESIDE_COLUMNS[list.screenParams.mode],
  });
  if (phase === 'first')
    return (
      <LoadingWithRetry
        text={resolveValue(model.body.title, state.list)}
        onRetry={() => void model.retry()}
      />
    );
  if (phase === 'noRight' || phase === 'failed' || !rows.length)
    return <NoRows model={model} state={state} />;
  // Only a change in one of these draws all rows again, not every page that arrives.
  const isWide = columnCount(width) > 1;
  const display = { design, types, valueTexts, selected, list, columns, isWide };
  return (
    <>
      {isWide ? null : <MenuHint model={model} row={rows[0]!} />}
      {columns ? (
        <TableHeader
          {...{ design, columns, titles, hasPicture }}
          style={TABLE_HEADER_STYLES[list.screenParams.mode]}
        />
      ) : null}
      <VirtualList
        testID="list-page"
        recycle
        columns={columns ? 1 : columnCount(width)}
        data={rows}
        extraData={display}
        keyOf={(row, index) => model.idOf(row) || String(index)}
        renderItem={row => <ListRow model={model} display={display} row={row} />}
        onEndReached={() => void model.loadMore()}
        onRefresh={() => void model.reload()}
        refreshing={state.isRefreshing}
        focusedIndex={state.addedIndex}
        footer={<ListFooter model={model} {...state} />}
        style={styles.list}
        contentContainerStyle={styles.content}
      />
    </>
  );
}

/** Tells the user that a long press opens a row's menu, on phones and until he has found it. */
function MenuHint({ model, row }: { model: ListModel; row: Row }) {
  const isFound = useOption('isRowMenuFound');
  const { body, context: list } = model;
  if (
    isFound ||
    list.screenParams.mode !== 'list' ||
    body.tapAction === openMenuOnTap ||
    !rowMenuActions(model, row).length
  )
    return null;
  return <Text style={styles.hint}>{translate._('Diğer işlemler için satıra basılı tutun.')}</Text>;
}

/** Opens the row's menu, and notes that the user has found it. */
function openMenuFromRow(model: ListModel, row: Row): void {
  if (!data.isRowMenuFound) toggleOption('isRowMenuFound');
  void openRowMenu(model, row);
}

const showsPictures = ({ body: { row } }: ListModel, rows: Row[]): boolean =>
  Boolean(row.thumbnail || 'aws_url' in (rows[0] ?? {})) &&
  (typeof row.photoKind !== 'function' || !!row.photoKind());

/** Returns a function that finds a column's title; "" if the server has none. */
const createTitleFinder =
  ({ fields }: ListState) =>
  (name: string) =>
    translate._(queryFields(fields).find(field => columnOf(field) === name)?.title ?? '');

interface RowProps {
  model: ListModel;
  display: Pick<ListState, 'design' | 'types' | 'valueTexts' | 'selected' | 'list'> & {
    columns?: readonly number[];
    /** There is room for a menu button in each row. */
    isWide: boolean;
  };
  row: Row;
}

/** Draws one row with its tap, long press and swipe. */
function ListRow({ model, display, row }: RowProps) {
  const { design, types, valueTexts, selected, list: context, columns, isWide } = display;
  const { body } = model;
  const rowDisplay = body.row;
  const isPicking = context.screenParams.mode !== 'list';
  const hasQuantityInRow = context.screenParams.mode === 'pickMany' && Boolean(body.pick?.quantityOfEveryRow);
  const isSelectable = context.screenParams.mode === 'pickMany' && !hasQuantityInRow;
  const isSelected = isSelectable && model.isAmong(selected, row);
  const badge = rowDisplay.badge?.(row);
  const shown = rowWithTexts(row, valueTexts, body.row);
  const photos = typeof rowDisplay.photoKind === 'function' ? rowDisplay.photoKind() : rowDisplay.photoKind;
  const { footer: Footer, thumbnail: Thumbnail } = rowDisplay;
  const hasMenu = !isPicking && rowMenuActions(model, row).length > 0;
  const menu = () => openMenuFromRow(model, row);
  const hasButton = isWide && hasMenu;
  const backgroundColor = isSelected ? SELECTED_COLOR : (rowDisplay.backgroundColor?.(row) ?? ROW_COLOR);
  const content = (press: (run: () => void) => void) => (
    <Pressable
      role={isSelectable ? 'checkbox' : 'button'}
      aria-checked={isSelectable ? isSelected : undefined}
      onPress={() => press(() => handleRowPress(model, row))}
      onLongPress={menu}
      {...(Platform.OS === 'web' && {
        onContextMenu: (event: { preventDefault(): void }) => {
          event.preventDefault();
          menu();
        },
      })}
      accessibilityActions={[{ name: 'longpress', label: translate._('İşlemler') }]}
      onAccessibilityAction={menu}
      style={({ pressed }) => [
        styles.row,
        { backgroundColor },
        !hasButton && styles.edges,
        hasButton && styles.fill,
        hasQuantityInRow && styles.joined,
        pressed && styles.pressed,
      ]}
    >
      <View style={[styles.fill, styles.top]}>
        {isSelectable ? (
          <View style={styles.tick}>
            <Tick isOn={isSelected} />
          </View>
        ) : null}
        <View style={styles.fill} testID={rowDisplay.nameField && String(row[rowDisplay.nameField] ?? '')}>
          <DesignedRow
            design={design}
            types={types}
            row={shown}
            columns={columns}
            currencyOf={currencySymbolsIn(body.method, row)}
            widthTaken={
              (isSelectable ? TICK_WIDTH : 0) + (badge ? 28 : 0) + (hasButton ? MENU_BUTTON_WIDTH : 0)
            }
            picture={Thumbnail && <Thumbnail row={row} />}
            hidesPicture={typeof rowDisplay.photoKind === 'function' && !photos}
            onPicture={
              photos ? () => press(() => showPhotos(photos, row, context, { isEnlarged: true })) : undefined
            }
          />
          {Footer ? <Footer key={model.idOf(row)} row={row} list={context} /> : null}
        </View>
      </View>
      {badge ? (
        <View style={styles.mark}>
          <Text style={styles.markText}>{badge}</Text>
        </View>
      ) : null}
    </Pressable>
  );
  if (isPicking)
    return hasQuantityInRow || (isSelected && model.selection.takesQuantity(row)) ? (
      <View
        style={[
          { backgroundColor: isSelected ? SELECTED_COLOR : ROW_COLOR },
          hasQuantityInRow && styles.counted,
        ]}
      >
        {content(run => run())}
        <QuantityInputs key={model.idOf(row)} model={model} selected={selected} row={row} />
      </View>
    ) : (
      content(run => run())
    );
  return (
    <SwipeRow
      id={keyText(row._key)}
      left={
        allowedActions(body.reports, row, context).length
          ? {
              icon: 'newspaper',
              label: 'Raporlar',
              color: colors.NUVLOGOPURPLE,
              testID: 'liste-rapor-btn',
              onPress: () => void pickAndRunReport(model, row),
            }
          : undefined
      }
      right={[
        canChangeRow(body, row, context)
          ? {
              icon: 'create',
              label: 'Düzenle',
              testID: 'liste-degistir-btn',
              onPress: () => context.openRecord('Modify', row),
            }
          : undefined,
        hasMenu
          ? { icon: 'ellipsis-horizontal', label: 'İşlemler', testID: 'islemler-btn', onPress: menu }
          : undefined,
      ]}
    >
      {press =>
        hasButton ? (
          <View style={[styles.row, styles.edges, { backgroundColor }]}>
            {content(press)}
            <MoreButton rowName={nameOfRow(model, row)} onPress={() => press(menu)} />
          </View>
        ) : (
          content(press)
        )
      }
    </SwipeRow>
  );
}

/** Says why there are no rows, and offers what may help: another try, a wider search, fewer filters. */
function NoRows({ model, state }: Props) {
  const { phase, reasons, searchText, searchedIn, fields, filters } = state;
  const title = translate._(resolveValue(model.body.title, state.list));
  if (phase === 'noRight')
    return (
      <Notice icon="lock" text={`${translate._('Yetki ya da yetkileriniz yok')}, ${title}`}>
        <NuvButton text={translate._('Tamam')} onPress={() => navigation.pop(model.openedList.componentId)} />
      </Notice>
    );
  if (phase === 'failed')
    return (
      <Notice icon="cloud-off" text={reasons.join('\n') || translate._('Sunucuya erişilemiyor!')}>
        <NuvButton text={translate._('Tekrar Dene')} icon="refresh" onPress={() => void model.retry()} />
      </Notice>
    );
  const mayAdd =
    !searchText &&
    !filters.length &&
    model.openedList.screenParams.mode !== 'pickMany' &&
    !model.body.addButton &&
    addActions(model, state.list).length > 0;
  const { initialRestrictions } = model.options;
  const titles = searchedIn.map(
    name => queryFields(fields).find(field => columnOf(field) === name)?.title ?? '',
  );
  const places = [...new Set(titles.filter(Boolean).map(title => translate._(title)))].join(', ');
  return (
    <Notice
      icon="search"
      text={
        searchText ? `“${searchText.trim()}” ${translate._('bulunamadı.')}` : translate._('Kayıt bulunamadı.')
      }
    >
      {searchText && places ? (
        <Text style={styles.places}>
          {translate._('Aranan alanlar')}: {places}
        </Text>
      ) : null}
      {(searchText || filters.length) && initialRestrictions.text ? (
        <>
          <Text
            style={styles.text}
          >{`${translate._('Yalnız şunlarda arandı')}: ${initialRestrictions.text}`}</Text>
          <NuvButton
            text={translate._('Hepsinde ara')}
            onPress={() => model.options.setValues(initialRestrictions.valuesWithout)}
          />
        </>
      ) : null}
      {searchText && model.query.isFilteredByHeader ? (
        <Text style={styles.text}>{translate._('Yalnız seçili grupta arandı.')}</Text>
      ) : null}
      {searchText ? (
        <NuvButton text={translate._('Aramayı temizle')} onPress={() => model.searchFor('')} />
      ) : null}
      {filters.length ? (
        <NuvButton text={translate._('Filtreleri kaldır')} onPress={() => model.setFilters([])} />
      ) : null}
      {mayAdd ? (
        <Text style={styles.text}>{translate._('Eklemek için sağ alttaki + düğmesine dokunun.')}</Text>
      ) : null}
    </Notice>
  );
}

/** Draws an icon, a text and buttons in the middle of the page. */
function Notice({ icon, text, children }: { icon: IconName; text: string; children?: React.ReactNode }) {
  return (
    <View style={styles.center}>
      <Icon name={icon} size={48} color={colors.LISTGRAYDARK} />
      <Text role="status" style={styles.text}>
        {text}
      </Text>
      {children}
    </View>
  );
}

type ListFooterProps = { model: ListModel } & Pick<ListState, 'nextPage' | 'canSearchMore'>;

/**
 * Draws what comes after the last row: that more are being read, that this was the end, or a button for another try.
 */
function ListFooter({ model, nextPage, canSearchMore }: ListFooterProps) {
  const [isLong, again] = useRetry(nextPage === 'loading', model.retryLoadMore);
  if (nextPage === 'failed' || isLong)
    return (
      <View style={styles.foot}>
        <NuvButton text={translate._('Tekrar Dene')} icon="refresh" onPress={again} />
      </View>
    );
  return (
    <View style={styles.foot}>
      {nextPage === 'end' ? null : <ActivityIndicator color={colors.BUTTONDARK} />}
      {nextPage === 'end' && canSearchMore ? (
        <NuvButton
          text={translate._('Diğer alanlarda da ara')}
          icon="search"
          onPress={model.searchAllFields}
        />
      ) : (
        <Text style={styles.footText}>{translate._(nextPage === 'end' ? 'Yüklendi' : 'Yükleniyor...')}</Text>
      )}
    </View>
  );
}

const ROW_COLOR = '#E0E2E9';
const SELECTED_COLOR = '#CFE8D8';
const TICK_WIDTH = 44;
const MENU_BUTTON_WIDTH = 44;
/** Width that a table needs beside its columns. */
const WIDTH_BESIDE_COLUMNS = { list: MENU_BUTTON_WIDTH, pick: 0, pickMany: TICK_WIDTH };
const TABLE_HEADER_STYLES = {
  list: { marginRight: MENU_BUTTON_WIDTH },
  pick: {},
  pickMany: { marginLeft: TICK_WIDTH },
};

const styles = StyleSheet.create({
  // While the keyboard is open, there has to be room for a row and its quantity; what is above the list shrinks.
  list: { flexGrow: 1, flexShrink: 1, flexBasis: 150 },
  // The round button covers a little of the list's end.
  content: { paddingBottom: 16 },
  row: { flexDirection: 'row', flexGrow: 1 },
  edges: {
    borderBottomWidth: 1,
    borderRightWidth: 1,
    borderColor: colors.PAGEBACKGROUNDLIGHT,
  },
  // The fields for its quantity are below, in the same row.
  joined: { borderBottomWidth: 0 },
  counted: { borderBottomWidth: 1, borderColor: colors.PAGEBACKGROUNDLIGHT },
  pressed: { opacity: 0.7 },
  fill: { flex: 1 },
  // At the top of the line if the neighbour is higher.
  top: { alignSelf: 'flex-start', flexDirection: 'row' },
  tick: { width: TICK_WIDTH, alignItems: 'center', justifyContent: 'center' },
  mark: { width: 28, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.BUTTONDARK },
  markText: { color: colors.TEXTLIGHT, fontWeight: 'bold', fontSize: fonts.FONTSIZESMALLTEXT },
  center: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, padding: 24 },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, textAlign: 'center' },
  places: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK, textAlign: 'center' },
  hint: {
    paddingHorizontal: 12,
    paddingBottom: 8,
    fontSize: fonts.FONTSIZESMALLTEXT,
    color: colors.LISTGRAYDARK,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  foot: { minHeight: 56, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 12 },
  footText: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
});
