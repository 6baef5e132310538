import { StyleSheet, View } from 'react-native';
import { CodeEntry } from './CodeEntry';

/** Takes codes while a page asks about the one before: they are for whoever has opened it, and wait there for their turn. */
export function NextCodes({ onCode }: { onCode?: (code: string) => void }) {
  return onCode ? (
    <View style={behind}>
      <CodeEntry
        label="Barkod"
        testID="sonraki"
        quantity={false}
        onCode={code => {
          onCode(code);
          return true;
        }}
      />
    </View>
  ) : null;
}

/** Out of sight it keeps the focus, so that what is scanned still gets there. */
export const { behind } = StyleSheet.create({
  behind: { position: 'absolute', width: 1, height: 1, overflow: 'hidden' },
});
