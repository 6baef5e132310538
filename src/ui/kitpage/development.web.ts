export { exposeScreens as offerKit } from './byName';
