package com.vorn.residents;

import com.getcapacitor.BridgeActivity;

public class MainActivity extends BridgeActivity {}
