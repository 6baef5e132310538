import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { colors } from '../colors';
import { fonts } from '../fonts';
import { translate } from '../translate';

const center = { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 } as const;

export function ScreenLoading() {
  return (
    <View style={center}>
      <ActivityIndicator
        size="large"
        color={colors.BUTTONDARK}
        accessibilityLabel={translate._('Yükleniyor')}
      />
    </View>
  );
}

export function ScreenFailed({ onRetry }: { onRetry: () => void }) {
  return (
    <View style={center}>
      <Text style={{ color: colors.TEXTDARK, fontSize: fonts.FONTSIZETEXT, textAlign: 'center' }}>
        {translate._('Ekran açılamadı.')}
      </Text>
      <Pressable accessibilityRole="button" onPress={onRetry} style={{ padding: 16 }}>
        <Text style={{ color: colors.BUTTONDARK, fontSize: fonts.FONTSIZEBUTTON }}>
          {translate._('Tekrar Dene')}
        </Text>
      </Pressable>
    </View>
  );
}
