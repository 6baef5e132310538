import { useContext, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Icon } from '../buttons/Icon';
import { type FieldProps, FieldShell, ReadOnlyStyle, ReadOnlyText } from '../fields/Field';
import { NuvCheckBox } from '../fields/NuvSwitch';
import { AccordionCore } from './AccordionCore';
import {
  type AccordionNode,
  type AccordionSection,
  countChecked,
  groupIntoSections,
  isChecked,
  keysAfterToggle,
  parseRows,
} from './groups';

interface NuvAccordionProps
  extends Omit<FieldProps<readonly unknown[] | null | undefined>, 'onChange' | 'onDone'> {
  /** Rows [index in the tree, key, text], or the same as JSON. */
  widgetinit: unknown;
  /** Called with the keys of all checked rows, groups included. */
  onChange: (keys: unknown[]) => void;
  onDone?: (keys: unknown[]) => void;
}

/** Lets the user check any number of rows in a tree of groups. In a read-only form, shows the checked ones as text. */
export function NuvAccordion(p: NuvAccordionProps) {
  const rows = parseRows(p.widgetinit);
  const sections = groupIntoSections(rows, p.label);
  const keys = Array.isArray(p.value) ? p.value : [];
  if (useContext(ReadOnlyStyle)) {
    const chosen = rows.filter(([, key]) => isChecked(keys, key));
    return (
      <FieldShell {...p}>
        <ReadOnlyText text={chosen.map(([, , name]) => translate._(name)).join(', ')} testID={p.testID} />
      </FieldShell>
    );
  }

  /** Checks or unchecks a row, with all below it, and passes on the new keys. */
  function toggle(key: unknown) {
    const next = keysAfterToggle(rows, sections, keys, key);
    p.onChange(next);
    p.onDone?.(next);
  }

  const isNamed = sections.length === 1 && sections[0]!.name === p.label;
  return (
    <View
      role="group"
      accessibilityLabel={translate._(p.label)}
      testID={p.testID}
      style={[styles.field, p.style]}
    >
      {isNamed || p.hideLabel ? null : (
        <Text style={styles.label}>
          {p.mandatory ? <Text style={styles.star}>* </Text> : null}
          {translate._(p.label)}
        </Text>
      )}
      <Groups sections={sections} keys={keys} readonly={p.readonly} onToggle={toggle} />
      {p.error ? (
        <Text role="alert" style={styles.error}>
          {translate._(p.error)}
        </Text>
      ) : null}
    </View>
  );
}

interface GroupsProps {
  sections: readonly AccordionSection[];
  keys: readonly unknown[];
  readonly?: boolean;
  onToggle: (key: unknown) => void;
}

/** Shows one level of the tree; groups within it are accordions again. */
function Groups({ sections, keys, readonly, onToggle }: GroupsProps) {
  const [open, setOpen] = useState<number | false>(false);
  /** Returns the box with which the user checks a row. */
  const checkBoxFor = ({ key, name }: { key?: unknown; name: string }, hideLabel?: boolean) => (
    <NuvCheckBox
      label={name}
      hideLabel={hideLabel}
      readonly={readonly}
      value={isChecked(keys, key)}
      onChange={() => onToggle(key)}
    />
  );
  /** Returns the group's name and how many rows are checked in it. */
  const titleOf = (section: AccordionSection) => {
    const count = countChecked(keys, section);
    return translate._(section.name) + (count ? ` (${count})` : '');
  };
  /** Returns a row with its box, or a group as an accordion of its own. */
  const renderItem = (node: AccordionNode) =>
    node.items.length ? (
      <Groups key={String(node.key)} sections={[node]} keys={keys} readonly={readonly} onToggle={onToggle} />
    ) : (
      <View key={String(node.key)}>{checkBoxFor(node)}</View>
    );
  return (
    <AccordionCore
      sections={sections}
      activeSection={open}
      onChange={setOpen}
      isTouchEnabled
      accessibleNameOf={titleOf}
      renderHeader={(section, _, isActive) => (
        <View style={[styles.header, styles.line]}>
          <Icon name={isActive ? 'remove' : 'add'} size={20} color={colors.BUTTONDARK} />
          <Text style={styles.name}>{titleOf(section)}</Text>
        </View>
      )}
      renderBesideHeader={section =>
        section.key === undefined ? null : <View style={styles.line}>{checkBoxFor(section, true)}</View>
      }
      renderContent={section => <View style={styles.items}>{section.items.map(renderItem)}</View>}
    />
  );
}

const styles = StyleSheet.create({
  field: { marginBottom: 12 },
  label: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK, fontWeight: '600', paddingBottom: 10 },
  star: { color: colors.TEXTERROR },
  error: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTERROR },
  header: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  line: { borderBottomWidth: 1, borderColor: colors.BORDERCOLOR },
  name: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  items: { paddingLeft: 28 },
});
