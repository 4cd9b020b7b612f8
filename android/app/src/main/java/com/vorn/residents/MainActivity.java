package com.vorn.residents;

import android.os.Build;
import android.os.Bundle;
import androidx.core.view.ViewCompat;
import androidx.core.view.WindowInsetsCompat.Type;
import com.getcapacitor.BridgeActivity;

public class MainActivity extends BridgeActivity {

    @Override
    protected void onCreate(Bundle savedInstanceState) {
        super.onCreate(savedInstanceState);
        // From Android 15 on the keyboard lies over the page, which has to end above it.
        if (Build.VERSION.SDK_INT < 35) return;
        ViewCompat.setOnApplyWindowInsetsListener(findViewById(android.R.id.content), (content, insets) -> {
            int keyboard = insets.getInsets(Type.ime()).bottom - insets.getInsets(Type.systemBars()).bottom;
            content.setPadding(0, 0, 0, Math.max(0, keyboard));
            return insets;
        });
    }
}
