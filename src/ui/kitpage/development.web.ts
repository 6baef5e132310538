export { offerScreens as offerKit } from './byName';
