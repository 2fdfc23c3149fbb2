/*
 * Installs the packages, then runs the build and waits for it.
 */
import { build, installPackages } from './setup.mjs';

installPackages();
await build();
