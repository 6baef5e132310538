import { StyleSheet, View } from 'react-native';
import { useWayOut } from '@/ui/dialogs/leaving';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { ActionsButton, FormOverdue, Ready } from './FormScreen';
import type { OpenPage } from './formSteps';
import type { FormModel } from './model';

/** An opened line of a record. The record takes it over, or the user leaves it. */
interface OpenItem extends OpenPage {
  form: FormModel;
  isNew?: boolean;
  /** Leaving now would lose what the user has done. */
  isTouched: boolean;
  accept(): unknown;
  leave(): unknown;
}

/** The page of one line, whether its changes live on the device or on the server. */
export function ItemScreen({ open, title }: { open: OpenItem; title: string }) {
  const leave = useWayOut(() => open.leave());
  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave}>
        <ActionsButton form={open.form} />
      </NuvNavbar>
      <Ready
        open={open}
        form={open.form}
        isNew={open.isNew}
        overdue={open.waits && <FormOverdue waits={open.waits} />}
        isUnsaved={() => open.isTouched}
        saveText="Kaydet"
        onSave={() => void open.accept()}
      />
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
