export { exposeScreens as installDeveloperTools } from './exposeScreens';
