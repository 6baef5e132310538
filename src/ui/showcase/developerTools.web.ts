export { exposeScreens as offerKit } from './exposeScreens';
