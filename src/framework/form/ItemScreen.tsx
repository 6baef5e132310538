import { StyleSheet, View } from 'react-native';
import { type Cell, useCell } from '@/core/cell';
import { useWayOut } from '@/ui/dialogs/leaving';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { ActionsButton, FormOverdue, Ready } from './FormScreen';
import type { FormModel } from './model';
import type { Waits } from './waits';

/** An opened line of a record. The record takes it over, or the user leaves it. */
interface OpenItem {
  form: FormModel;
  isNew?: boolean;
  page: Cell<string | undefined>;
  saving: Cell<boolean>;
  problem: Cell<string>;
  waits?: Waits;
  /** Leaving now would lose what the user has done. */
  isTouched: boolean;
  accept(): unknown;
  leave(): unknown;
}

/** The page of one line, whether its changes live on the device or on the server. */
export function ItemScreen({ open, title }: { open: OpenItem; title: string }) {
  const saving = useCell(open.saving);
  const problem = useCell(open.problem);
  const leave = useWayOut(() => open.leave());
  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave}>
        <ActionsButton form={open.form} />
      </NuvNavbar>
      <Ready
        form={open.form}
        isNew={open.isNew}
        page={open.page}
        saving={saving}
        overdue={open.waits && <FormOverdue waits={open.waits} />}
        problem={problem}
        isUnsaved={() => open.isTouched}
        saveText="Kaydet"
        onSave={() => void open.accept()}
      />
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
