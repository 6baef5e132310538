import { useWindowDimensions, View } from 'react-native';
import { Icon } from '@/ui/buttons/Icon';
import { useHasLittleHeight } from '@/ui/page/columns';

/** Shows the logo: smaller on a low screen, nothing on a very low one. */
export function Logo() {
  const { height } = useWindowDimensions();
  if (useHasLittleHeight()) return null;
  return (
    <View style={{ alignItems: 'center', paddingBottom: 12 }}>
      <Icon name="nuv-logo" size={height < 700 ? 56 : 96} />
    </View>
  );
}
