import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { registerRootComponent } from 'expo';
import { TextInput } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';

/** The least that the same libraries can start: what the app's own start is compared with. */
const Stack = createNativeStackNavigator();
const Page = () => <TextInput aria-label="Üye Kodu" />;

registerRootComponent(() => (
  <SafeAreaProvider>
    <NavigationContainer>
      <Stack.Navigator screenOptions={{ headerShown: false }}>
        <Stack.Screen name="screen" component={Page} />
      </Stack.Navigator>
    </NavigationContainer>
  </SafeAreaProvider>
));
