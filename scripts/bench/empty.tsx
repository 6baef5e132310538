import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { registerRootComponent } from 'expo';
import { TextInput } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';

/** An app with one field, made with the same libraries: the baseline for the start of the real one. */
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
