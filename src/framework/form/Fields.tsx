import {
  type ComponentRef,
  createContext,
  type RefObject,
  useContext,
  useEffect,
  useRef,
  useState,
} from 'react';
import { Platform, type ScrollView, View, type ViewStyle } from 'react-native';
import { data } from '@/core/data';
import { FieldChain } from '@/ui/fields/FieldChain';
import { Columns } from '@/ui/page/columns';
import { useCell } from './cell';
import { controlOf } from './controls';
import { hasQuickActions, openQuickActions } from './helpers';
import type { FormModel } from './model';
import { world } from './outside';
import { isEmpty, isSet, valueName } from './template';

/** What happens in a row stays there: a browser lays out and paints it alone. The focused frame's glow needs room. */
const row = Platform.select({
  web: { contain: 'content', marginHorizontal: -4, paddingHorizontal: 4, paddingTop: 2, marginTop: -2 },
}) as ViewStyle | undefined;

type Scroll = RefObject<ComponentRef<typeof ScrollView> | null>;

/** What the fields scroll in. */
export const ScrollTo = createContext<Scroll | undefined>(undefined);

/** Brings the field into view when the form points to it, also when its page only opens for that. */
function useTarget(form: FormModel, name: string) {
  const box = useRef<ComponentRef<typeof View>>(null);
  const scroll = useContext(ScrollTo);
  useEffect(() => {
    const show = () => {
      const inner = scroll?.current?.getInnerViewRef();
      if (form.target.get() !== name || !inner) return;
      form.target.set(undefined);
      box.current?.measureLayout(inner, (_x, y) => scroll?.current?.scrollTo({ y: Math.max(0, y - 120) }));
    };
    show();
    return form.target.watch(show);
  }, [form, name, scroll]);
  return box;
}

/** Its own component, watching its own value: typing redraws this field and no other. */
function FieldRow({ form, name, order }: { form: FormModel; name: string; order: number }) {
  const { field, value } = useCell(form.field(name));
  const demanding = useCell(form.demanding);
  const mandatory = isSet(field.mandatory);
  const missing = demanding && mandatory && isEmpty(field.widgettype, value);
  const Control = form.def.controls?.[valueName(name)] ?? controlOf(field);
  const box = useTarget(form, name);
  return (
    <View ref={box} style={row}>
      <Control
        field={field}
        form={form}
        order={order}
        label={field.title ?? ''}
        value={value}
        mandatory={mandatory}
        error={missing ? 'Bu alanı doldurun.' : undefined}
        readonly={field.readonly}
        beside={!data.isDynamicViewDesignVertical}
        testID={valueName(name)}
        onLabelPress={hasQuickActions(field) ? () => void openQuickActions(world, form, field) : undefined}
        onChange={next => form.type(name, next)}
        onDone={(_, row) => form.leave(name, row)}
        onRefused={reason => form.refuse(name, reason)}
      />
    </View>
  );
}

/** More than fits on any screen. */
const FIRST = 20;

/** The column of fields of one page, also for screens that embed it in something else. */
export function Fields({ form, names }: { form: FormModel; names: readonly string[] }) {
  const [all, setAll] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setAll(true));
    return () => clearTimeout(timer);
  }, []);
  return (
    <FieldChain>
      <Columns>
        {(all ? names : names.slice(0, FIRST)).map((name, order) => (
          <FieldRow key={name} form={form} name={name} order={order} />
        ))}
      </Columns>
    </FieldChain>
  );
}
