export { NuvNavbar as TopBar } from '@/ui/NuvNavbar';
