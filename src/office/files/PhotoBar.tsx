import { useEffect } from 'react';
import { Image, Pressable, ScrollView, StyleSheet } from 'react-native';
import { colors } from '@/core/colors';
import type { AttachedFile } from '@/core/records/system';
import { translate } from '@/core/translate';
import type { Form, LiveForm } from '@/framework/form/types';
import { useForm } from '@/framework/form/useForm';
import type { PickedFile } from '@/platform/files';
import { NuvButton } from '@/ui/buttons/NuvButton';

/**
 * Name of the form's value with the photos that wait to become files of their own. The form's fields are about the
 * first photo.
 */
export const FURTHER_PHOTOS = '$photos';
export const furtherPhotosIn = ({
  [FURTHER_PHOTOS]: photos = [],
}: {
  [formOnly: `$${string}`]: any;
}): readonly PickedFile[] => photos;

/** Forms that have asked for their first photo: they don't ask again when their screen is drawn anew. */
const startedForms = new WeakSet<Form<AttachedFile>>();

/**
 * Shows the photos of a new file, with a button to take another. Each photo becomes a file of its own. Asks for the
 * first one when the form opens.
 */
export function PhotoBar({ form }: { form: LiveForm<AttachedFile> }) {
  const [type, data] = useForm(form, f => [f.values.datatipi, f.mode === 'New' ? f.values.data : undefined]);
  const photos = useForm(form, f => furtherPhotosIn(f.values));
  useEffect(() => {
    if (startedForms.has(form)) return;
    startedForms.add(form);
    form.emit('press:basla');
  }, [form]);
  if (!data) return null;
  const all = [{ type, base64: data }, ...photos];
  return (
    <ScrollView horizontal style={styles.bar} contentContainerStyle={styles.content}>
      {all.map((photo, at) => (
        <Pressable key={at} role="button" onPress={() => form.emit('press:foto', at)}>
          <Image
            source={{ uri: `data:${photo.type};base64,${photo.base64}` }}
            accessibilityLabel={`${translate._('Fotoğraf')} ${at + 1}`}
            style={styles.photo}
          />
        </Pressable>
      ))}
      <NuvButton
        icon="camera-plus"
        label={translate._('Bir Fotoğraf Daha Çek')}
        color={colors.BUTTONDARK}
        onPress={() => form.emit('press:kamera')}
        style={styles.photo}
      />
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  bar: { flexGrow: 0, backgroundColor: colors.TEXTLIGHT },
  content: { gap: 8, padding: 12, paddingBottom: 4 },
  photo: { width: 72, height: 72, borderRadius: 8 },
});
