/*
 * Wraps framework services and the app's initialisation status with `makeSingleton`, so that they
 * can be imported as constants. Classes whose plain name an export takes are imported with the
 * suffix `Service`, as one module can't declare a name twice.
 */
import { Location as LocationService } from '@angular/common';
import { NgZone as NgZoneService } from '@angular/core';
import { HttpClient } from '@angular/common/http';
import { DomSanitizer as DomSanitizerService } from '@angular/platform-browser';
import { Router as RouterService } from '@angular/router';
import { CoreApplicationInitStatus } from '../utils/application-init-status';
import { makeSingleton } from './singletons';

export const ApplicationInit = makeSingleton(CoreApplicationInitStatus);
export const DomSanitizer = makeSingleton(DomSanitizerService);
export const Http = makeSingleton(HttpClient);
export const Location = makeSingleton(LocationService);
export const NgZone = makeSingleton(NgZoneService);
export const Router = makeSingleton(RouterService);
