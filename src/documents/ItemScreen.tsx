/*
 * Shows the form of an open item and hands saving and leaving over to that item. The navbar's back
 * button and the `useBack` handler take the same path.
 */
import { StyleSheet, View } from 'react-native';
import { useBack } from '@/core/navigation';
import { useCell } from '@/framework/form/cell';
import { Ready } from '@/framework/form/FormScreen';
import { finishEditing } from '@/ui/editing';
import { NuvNavbar } from '@/ui/NuvNavbar';
import type { OpenItem } from './openItem';

/** The page of a line or footer item. */
export function ItemScreen({ open, title }: { open: OpenItem; title: string }) {
  const saving = useCell(open.saving);
  const problem = useCell(open.problem);
  // Editing is finished first, so that `open.leave()` runs only after it.
  const leave = () => {
    finishEditing();
    void open.leave();
  };
  // Returning true follows React Native's convention for a back press that has been handled; what
  // happens next is up to `open.leave()`.
  useBack(() => {
    leave();
    return true;
  });
  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      <Ready
        form={open.form}
        page={open.page}
        saving={saving}
        problem={problem}
        saveText="Kaydet"
        onSave={() => void open.accept()}
      />
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
